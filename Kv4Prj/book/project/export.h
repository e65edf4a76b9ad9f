#pragma once

// The steps around an export of a project with its files. The export itself is not offered: the disk is never enough.

#include <cstdint>
#include <vector>

#include "Kv4Prj/book/names.h"
#include "foundation/quv_string.h"

class CExportProjectImp {
public:
    // 0 when the folder may be written.
    static int32_t ChkDirACL(const char16_t* folder);
    static int32_t IsDiskEnough(IKv4Prj* project, const char16_t* target);
    static int32_t ExportProjects(IKv4Prj* project, const char16_t* source, const char16_t* target, char16_t* out,
                                  int32_t flag, char16_t* secondOut);
};

struct _tagCopyFileName {
    CQuvStringW source;
    CQuvStringW destination;  // empty while no copy is made
};

// The outputs hold kPathUnits.
// A path in the folder that names no file yet: "a.jpg", then "a_1.jpg" and so on. 0 when none fits.
int32_t MakeUniqueFName(const char16_t* folder, const char16_t* name, char16_t* out);
// Copies a file once, however often it is asked for. Without an output it only notes the file.
int32_t CopyUniqueFile(std::vector<_tagCopyFileName>& copied, const char16_t* source, const char16_t* folder,
                       char16_t* out);
