/*
 * Takes the pack out of a JPEG, unpacks it on disk and answers a map from file name to contents,
 * which a test can compare as a whole.
 */
#pragma once

// What a share file carries.

#include <map>
#include <string>

#include "foundation/file_in_jpeg.h"
#include "foundation/pack_file.h"
#include "testing/book.h"

using Files = std::map<std::string, std::string>;

inline Files filesIn(const std::string& folder) {
    Files files;
    for (const auto& entry : std::filesystem::directory_iterator(folder))
        files[entry.path().filename()] = entry.is_regular_file() ? readFile(entry.path()) : "a folder";
    return files;
}

// Empty when the JPEG carries no whole pack.
inline Files sharedFiles(const std::string& jpeg) {
    const TestFolder folder;
    alignas(FOJ::_tagInsertHeader) uint8_t record[1704] = {};
    auto* header = reinterpret_cast<FOJ::_tagInsertHeader*>(record);
    header->size = sizeof record;
    // The folder of its own keeps the pack, which lies beside it, out of the listing that filesIn
    // makes.
    std::filesystem::create_directory(folder / "files");
    if (!FOJ::GetFileOnJpg(wide(jpeg), wide(folder / "pack"), header)) return {};
    if (CKVPackFile().UnPack(wide(folder / "pack"), wide(folder / "files")) != 0) return {};
    return filesIn(folder / "files");
}
