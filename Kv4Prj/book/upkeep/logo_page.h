#pragma once

// The print service's logo page ends a book, perhaps behind a blank page.

#include <cstdint>

#include "Kv4Prj/book/page/page_interface.h"

namespace Rovenqua {
// The module fills none of it, so the option is always kNone.
struct _LogoDetail {
    enum Option : uint32_t { kNone = 0, kKeepCountEven = 1, kWithBlankPage = 2 };
    uint32_t option = kNone;
    uint8_t rest[3128] = {};
};
static_assert(sizeof(_LogoDetail) == 3132);
}  // namespace Rovenqua

// For one operation on one book.
class CKv4LogoPageTool : public KvObject<IKvUnknown> {
public:
    // A flag of ProcessLogoPage.
    static constexpr uint32_t kKeepEmptyPages = 1;

    // Holds on to the logo pages, so that they outlive a rebuild of the inner pages.
    void ReserveLogoPage(IKv4BookPrj* book);
    int32_t RemoveLogoPage(IKv4BookPrj* book);
    // So many, or none. Answers how many went.
    int32_t TryRemoveEmptyPages(IKv4BookPrj* book, int32_t count);
    // Puts the logo pages at the end again, as the module's option asks; 1 when it did.
    int32_t ProcessLogoPage(IKv4BookPrj* book, int32_t removeFirst, uint32_t flags);
    int32_t ProcessLogoPage(IKv4BookPrj* book, int32_t removeFirst, uint32_t flags, uint32_t option);

private:
    void appendBlankPage(IKv4BookPrj& book, int32_t innerIndex, bool cleared);
    void appendLogoPage(IKv4BookPrj& book);

    CKVAutoPtr<IKv4BookPage> m_blankPage;
    CKVAutoPtr<IKv4BookPage> m_logoPage;
};
