#pragma once

// What the document's tests share: a book in a folder of its own, and ways into it through the door.

#include <gtest/gtest.h>

#include <initializer_list>
#include <string>

#include "document/document.h"
#include "platform/text.h"
#include "testing/model_book.h"
#include "testing/photo_file.h"
#include "textengine/textengine.h"

namespace ProjectEngine {

class TestBook {
public:
    explicit TestBook(bool drawsTexts = true) {
        if (drawsTexts) context->SetITextRendererFactory(&m_texts);
    }

    std::u16string path(const std::string& name) const { return toUtf16(folder / name); }
    CKVAutoPtr<IProject> open(const std::string& name) const {
        return adopt(PE_LoadProject(context, path(name).c_str()));
    }
    // A source for the project builder. Its pictures lie in the folder.
    CKVAutoPtr<IProject> load(std::string_view source, const std::string& name = "book.zui") const {
        EXPECT_EQ(writeProject(folder / name, source), "");
        return open(name);
    }

private:
    TextEngine::TextRendererFactory m_texts{nullptr};

public:
    TestFolder folder;
    CKVAutoPtr<IPEContext> context = adopt(PE_CreateContext());
};

inline CKVAutoPtr<IPage> pageOf(IProject* project, int32_t index = 0) { return adopt(project->RetainPage(index)); }

// Down the tree by indices. Below a PL object they count the objects of its page.
inline CKVAutoPtr<IObject> objectAt(IElement* root, std::initializer_list<int32_t> indices) {
    CKVAutoPtr<IObject> object;
    for (const int32_t index : indices) {
        const auto page = adopt(object ? object->RetainPLPage() : nullptr);
        IElement* parent = page ? page.get() : object ? object.get() : root;
        object = adopt(parent->RetainSubObject(index));
        if (!object) break;
    }
    return object;
}

// Of an object, a layer or a mask.
template <class Pointer>
CKVAutoPtr<ITransform> transformOf(const Pointer& node) {
    return adopt(node->RetainITransform());
}

// Requests and steps. False when the work ends and the region is not ready.
inline bool prepare(IDataProvider* provider, const __tag_rect& region) {
    if (!provider->Request(&region, kRequestHigh, kColorRgb24)) return false;
    while (provider->PrepareDoStep() == kOk) continue;
    return provider->IsReady(&region, kQualityHigh, kColorRgb24);
}

// The page at that display size.
inline Picture shown(IPage* page, int32_t width, int32_t height) {
    Picture picture(width, height);
    MBITMAP bitmap = bitmapOf(picture);
    const __tag_rect all{0, 0, width, height};
    page->SetDisplaySize(width, height);
    EXPECT_TRUE(prepare(page, all) && page->Get(&all, &bitmap, kQualityHigh));
    return picture;
}

}  // namespace ProjectEngine
