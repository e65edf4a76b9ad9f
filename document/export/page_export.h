#pragma once

#include <memory>

#include "document/records.h"
#include "platform/result.h"

namespace ProjectEngine {

class CPEPage;

// Writes a page as a picture: first its pixels are made, in steps, and then encoded, in steps. From the start to the
// end the page is lent to it. Its destructor does not touch the page, so it may end with it.
class CPageSaveInfo {
public:
    explicit CPageSaveInfo(CPEPage& page);
    ~CPageSaveInfo();

    // They are those of IPage.
    bool Save(int32_t width, int32_t height, const __tag_rect* part, PEMedium kind, uint32_t format,
              const void* destination, uint32_t quality);
    bool SaveStart(int32_t width, int32_t height, const __tag_rect* part, PEMedium kind, uint32_t format,
                   const void* destination, uint32_t quality);
    Result SaveDostep();
    void SaveEnd();

private:
    struct Run;

    Result step();

    CPEPage& m_page;
    std::unique_ptr<Run> m_run;  // null while idle
};

}  // namespace ProjectEngine
