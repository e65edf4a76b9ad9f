#pragma once

#include <GLES2/gl2.h>

#include <vector>

// What a view has made in its GL context.
struct GlNames {
    std::vector<GLuint> textures, programs;

    void add(const GlNames& more) {
        textures.insert(textures.end(), more.textures.begin(), more.textures.end());
        programs.insert(programs.end(), more.programs.begin(), more.programs.end());
    }
    // In that context.
    void deleteAll() {
        if (!textures.empty()) glDeleteTextures(static_cast<GLsizei>(textures.size()), textures.data());
        for (const GLuint program : programs) glDeleteProgram(program);
        *this = {};
    }
};
