#pragma once

#include <map>

#include "Kv4Prj/framework/framework.h"
#include "imagelib/components/component.h"

// Any thread may call. The lock is held while a file is read, so that no file is read twice at once.
class CFileInfoCacheImp : public KvObject<IKVFileInfoCache> {
public:
    CFileInfoCacheImp();
    ~CFileInfoCacheImp() override;

    bool RemoveFile(const char16_t* path) override;
    bool AddFile(const char16_t* path) override;
    bool RefreshFile(const char16_t* path) override;
    __tag_size GetOrgImgFileDimension(const char16_t* path) override { return factsOf(path).size; }
    __tag_size GetImgFileDimensionAfterExifRotate(const char16_t* path) override;
    bool GetCreateTime(const char16_t* path, _SYSTEMTIME& time) override;

    // Width / height as the photo is shown; 1 when it cannot be read.
    double GetImgFileRatio(const char16_t* path);
    // 0 when the file names none.
    int32_t GetExifOri(const char16_t* path) { return factsOf(path).orientation; }
    bool IsFileNameInCache(const char16_t* path);

private:
    struct Facts {
        __tag_size size = {};
        _SYSTEMTIME modified = {};
        int32_t orientation = 0;
    };
    Facts read(const char16_t* path) const;
    Facts factsOf(const char16_t* path);

    CSimpleMutex m_lock;
    std::map<CQuvStringW, Facts, std::less<>> m_files;
    ZMCMHandle m_components = nullptr;
};
