#pragma once

// Keeps a page's objects in place while its paper changes. The template's objects follow their design sizes; the
// user's have none, and get their placement back when the page takes a shape that they have not met.

#include <memory>

#include "Kv4Prj/book/names.h"

namespace ProjectEngine {
struct tagPaperInfo_v2;
}

namespace PH {

// Begin, then the page's SetPaper and its document page's SetPaperInfo, then End, which also refits the holders and
// the background.
class CPrePostSetPaper {
public:
    explicit CPrePostSetPaper(IKv4PrjPage* page);
    ~CPrePostSetPaper();

    void Begin();
    void End();

private:
    struct State;
    std::unique_ptr<State> m_state;
};

// The same for a flat document page, from construction to destruction.
class CPrePostSetPaperOld {
public:
    CPrePostSetPaperOld(ProjectEngine::IPage* page, const ProjectEngine::tagPaperInfo_v2& newPaper);
    ~CPrePostSetPaperOld();

private:
    struct State;
    std::unique_ptr<State> m_state;
};

}  // namespace PH
