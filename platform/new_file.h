#pragma once

#include "platform/export.h"
#include "platform/types.h"

#include <memory>
#include <string>

class FileStream;

// A file that takes another one's place as a whole. Its stream writes into a file beside the old one; commit() brings
// that to the disk and renames it over the old. Until then, and when anything fails, the old file stays as it was, and
// the new one goes with this object. What a killed process leaves unfinished, a later one removes from the folder.
//
// The old file's rights stay, and a link is followed to its file. What is no ordinary file, or is protected against
// writing, is not replaced.
//
// Waiting for the disk takes time on a phone: meant for whole files, not for steps.
class ZEL_EXPORT NewFile {
public:
    // The path is in UTF-8. The file need not exist yet.
    explicit NewFile(const std::string& path);
    // Replaces the file that a writable stream has open. After commit() that stream goes on with the new file, at the
    // position it had; what it had not flushed into the old file is dropped. It must live until then.
    explicit NewFile(MStreamHandle openFile);
    ~NewFile();
    NewFile(const NewFile&) = delete;
    NewFile& operator=(const NewFile&) = delete;

    // Null when the file cannot be made, and after commit(). It stays ours: do not close it.
    MStreamHandle stream() const;
    // False when any byte was lost on the way, even if the writer did not notice.
    bool commit();

private:
    void start(const std::string& path);

    std::string m_target;
    std::string m_temporary;
    std::unique_ptr<FileStream> m_file;
    FileStream* m_successor = nullptr;
};
