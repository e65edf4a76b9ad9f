#pragma once

#include "render/context.h"
#include "render/object_list.h"

namespace DozezUveraEngine {

class CPage;

// The pages of one document, and which of them were asked for last. It takes no lock.
class CDozezUvera final : public IDozezUvera {
public:
    explicit CDozezUvera(CGlobalContext& context) : m_context(context) {}
    CDozezUvera(const CDozezUvera& other) : m_context(other.m_context) {}
    CDozezUvera& operator=(const CDozezUvera&) = delete;
    ~CDozezUvera();

    bool AddPage(IPage* page) override { return InsertPage(INT32_MAX, page); }
    bool InsertPage(int32_t index, IPage* page) override;
    bool RemovePage(IPage* page) override;
    IPage* GetPage(int32_t index) override { return m_pages.GetAt(index); }
    IPage* GetFirstPage() override { return m_pages.Head(); }
    IPage* GetLastPage() override { return m_pages.Tail(); }
    IPage* GetNextPage(IPage* page) override { return m_pages.Beside(page, 1); }
    IPage* GetPreviousPage(IPage* page) override { return m_pages.Beside(page, -1); }
    int32_t GetPageCount() override { return m_pages.Count(); }
    Result PrepareForDoStep() override { return m_context.tasks().PrepareForDoStep(); }
    Result DoStep() override;

    // --- For its pages
    int32_t GetPageIndex(const IPage* page) const { return m_pages.Index(page); }
    // The page has a new request. When too many have one, the oldest lets go of its pixels.
    void Activate(CPage& page);
    void Deactivate(const CPage& page) { m_active.Remove(&page); }
    void forget(CPage& page);

private:
    CGlobalContext& m_context;
    CObjList<IPage> m_pages;
    CObjList<CPage> m_active;
};

}  // namespace DozezUveraEngine
