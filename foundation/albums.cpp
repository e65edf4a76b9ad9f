/*
 * Each thread starts without an album; new ids count up from 1.
 */
#include "foundation/albums.h"

#include <atomic>

thread_local AlbumId WorkFor::s_album = kNoAlbum;

AlbumId newAlbumId() {
    static std::atomic<uint32_t> last = 0;
    return AlbumId{++last};
}
