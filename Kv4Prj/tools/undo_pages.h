#pragma once

#include "Kv4Prj/book/book.h"
#include "Kv4Prj/tools/undo.h"

// Which pages a project has, in which order, and which of them is the current one. The pages of both states live as
// long as the node. A book that another tool has rebuilt or resized since is in neither state: it stays as it is, as
// does a locked one, and the answer is 1.
class CBookPagesChangeUndoRedo : public IKVUndoRedoNode {
public:
    explicit CBookPagesChangeUndoRedo(IKv4Prj* project) { m_project = project; }
    void Begin() { m_before = present(); }
    void End() { m_after = present(); }
    int32_t Undo() override { return restore(m_before); }
    int32_t Redo() override { return restore(m_after); }

private:
    struct Sheet {
        CKVAutoPtr<ProjectEngine::IPage> page;
        __tag_size size;
        __tag_rect cut;
    };
    struct State {
        int32_t currentPage = -1;
        std::vector<Sheet> sheets;
    };
    State present() const;
    static bool areSame(const State& a, const State& b);
    int32_t restore(const State& state) const;

    CKVAutoPtr<IKv4Prj> m_project;
    State m_before, m_after;
};

// After the list of pages has changed: a printed cover gets the spine that the book now needs.
void settlePages(IKv4Prj& project, int32_t firstChanged);
