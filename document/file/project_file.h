#pragma once

// The project file: somebody's book, or a template of the print service.
//
//  - A save that fails, or is killed, leaves the old file whole.
//  - A save that succeeds loads again.
//  - Any file ends in a project or in null, in bounded time and memory (limits.h).
//
// Neither opens a photo or measures a text. Nobody else may use the project meanwhile.

#include <cstdint>
#include <optional>
#include <vector>

namespace ProjectEngine {

class CPEContext;
class CPEProject;

// The project with one reference for the caller, or null. Relative pictures resolve only below an absolute path.
CPEProject* loadProject(CPEContext* context, const char16_t* path);

// Relative pictures are stored against the project's own folder: move the project there first (InitFile).
bool saveProject(CPEProject& project, const char16_t* path);
// What a save writes; nothing for a project beyond the limits.
std::optional<std::vector<uint8_t>> projectBytes(CPEProject& project);

}  // namespace ProjectEngine
