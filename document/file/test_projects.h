#pragma once

#include "document/file/test_files.h"
#include "document/test_book.h"

namespace ProjectEngine {

// The stored file as a project.
class LoadedBook : public StoredBook {
protected:
    CKVAutoPtr<IProject> load(const std::string& path) const {
        return adopt(PE_LoadProject(m_book.context, toUtf16(path).c_str()));
    }
    CKVAutoPtr<IProject> load() const { return load(m_path); }
    CKVAutoPtr<IProject> loadFile(const std::string& file) const {
        store(file);
        return load();
    }
    // What a load and a save make of a file.
    std::string savedAgain(const std::string& file) const {
        const auto project = loadFile(file);
        if (!project) return "not loaded";
        return project->Save() ? stored() : "not saved";
    }

    static CKVAutoPtr<IObject> objectOf(IProject* project, int32_t index = 0) {
        return objectAt(pageOf(project), {index});
    }
    static CKVAutoPtr<ILayer> layerOf(IProject* project, int32_t object = 0) {
        return adopt(objectOf(project, object)->RetainLayer());
    }

    const TestBook m_book;
};

// A source of one fixed page, as the engine writes it.
inline std::string onePage(const std::string& objects, const std::string& plPages = "") {
    return "proj{vrsn{#1} subs{page{sclm{#0} size{@xy(100, 100)} subs{" + objects + "}}" + plPages + "}}";
}

}  // namespace ProjectEngine
