#pragma once

// Taking an edit back. The editor makes a node, calls Begin, makes the change, calls End, and hands the node out with
// its one reference. A node holds whole states, so Undo and Redo may come in any order and any number of times; and it
// holds what it works on, so it may outlive the page. The engine keeps no history. One thread at a time.

#include <cstdint>
#include <vector>

#include "document/document.h"
#include "foundation/quv_string.h"
#include "foundation/unknown.h"

struct IKvPrjObjBase;

struct IKVUndoRedoNode : KvObject<IKvUnknown> {
    // 0 is success.
    virtual int32_t Undo() = 0;
    virtual int32_t Redo() = 0;
    virtual int32_t UR_Reserved(uint32_t, uint32_t, int32_t, void*) { return 0; }
};

// Where an object lies.
class CKV4ObjTransUndoRedo : public IKVUndoRedoNode {
public:
    CKV4ObjTransUndoRedo(ProjectEngine::IObject* object, const ProjectEngine::tagTransInfo& before);
    void Begin() {}
    void End();
    int32_t Undo() override { return restore(m_before); }
    int32_t Redo() override { return restore(m_after); }

private:
    int32_t restore(ProjectEngine::tagTransInfo placement) const;

    CKVAutoPtr<ProjectEngine::IObject> m_object;
    ProjectEngine::tagTransInfo m_before, m_after;
};

// The picture that an object shows, with the part of it that the user has chosen. It is made while the object still
// shows the old one; else only the file comes back.
class CKV4ObjSetLayerFileUndoRedo : public IKVUndoRedoNode {
public:
    CKV4ObjSetLayerFileUndoRedo(IKvPrjObjBase* object, const CQuvStringW& before);
    ~CKV4ObjSetLayerFileUndoRedo() override;
    void Begin() {}
    void End();
    int32_t Undo() override { return restore(m_before); }
    int32_t Redo() override { return restore(m_after); }

private:
    struct Picture {
        CQuvStringW file;
        CKVAutoPtr<ProjectEngine::ILayer> layer;
        ProjectEngine::tagTransInfo cell;
        int32_t ownPhotoMark = -1;
    };
    Picture present() const;
    int32_t restore(const Picture& picture) const;

    CKVAutoPtr<IKvPrjObjBase> m_object;
    Picture m_before, m_after;
};

// The direct children of a page or an object. Without an element Undo and Redo answer -1; and 1 where a child would go
// that has got another photo since.
class CKvSubObjsChangeUndoRedo : public IKVUndoRedoNode {
public:
    explicit CKvSubObjsChangeUndoRedo(ProjectEngine::IElement* element);
    void Begin() { record(m_before); }
    void End() { record(m_after); }
    int32_t Undo() override { return restore(m_before); }
    int32_t Redo() override { return restore(m_after); }

private:
    struct Child {
        CKVAutoPtr<ProjectEngine::IObject> object;
        ProjectEngine::tagTransInfo placement;
    };
    using Objects = std::vector<Child>;
    void record(Objects& objects);
    int32_t restore(const Objects& objects) const;

    CKVAutoPtr<ProjectEngine::IElement> m_element;
    Objects m_before, m_after;
    std::vector<CQuvStringW> m_photos;
};

// The page that a picture-layout object shows. For any other object Undo and Redo answer 1.
class CKvSubPageChangeUndoRedo : public IKVUndoRedoNode {
public:
    explicit CKvSubPageChangeUndoRedo(ProjectEngine::IObject* object);
    void Begin() { record(m_before); }
    void End() { record(m_after); }
    int32_t Undo() override { return restore(m_before); }
    int32_t Redo() override { return restore(m_after); }

private:
    void record(CKVAutoPtr<ProjectEngine::IPage>& page) const;
    int32_t restore(ProjectEngine::IPage* page) const;

    CKVAutoPtr<ProjectEngine::IObject> m_object;
    CKVAutoPtr<ProjectEngine::IPage> m_before, m_after;
};
