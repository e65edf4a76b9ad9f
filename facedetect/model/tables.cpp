// The trained tables, as they lie in this folder. The compiler would need minutes for arrays of this length.

#define ZEL_TABLE(name)                     \
    asm(".pushsection .rodata." #name       \
        ", \"a\", %progbits\n"              \
        ".balign 4\n"                       \
        ".globl " #name                     \
        "\n"                                \
        ".hidden " #name "\n" #name         \
        ":\n"                               \
        ".incbin \"facedetect/model/" #name \
        ".bin\"\n"                          \
        ".popsection");

ZEL_TABLE(zfFaceModelTable)
ZEL_TABLE(zfFaceModelTableyaw60)
ZEL_TABLE(zfFaceModelTableyawn60)
ZEL_TABLE(zfFaceModelTable_YAW_90_smallface)
ZEL_TABLE(zfFaceModelTable_YAW_90_Mirror_smallface)
ZEL_TABLE(zfFaceModelTableRoll30)
ZEL_TABLE(zfFaceModelTableRolln30)
ZEL_TABLE(zfFaceModelTable_YAW_Roll_30)
ZEL_TABLE(zfFaceModelTable_YAW_Roll_30_Mirror)
ZEL_TABLE(zfFaceSparseModelTable)
ZEL_TABLE(zfFaceSparseModelTableyaw60)
ZEL_TABLE(zfFaceSparseModelTableyawn60)
ZEL_TABLE(zfFaceModelTable_sparse_YAW_90_smallface)
ZEL_TABLE(zfFaceModelTable_sparse_YAW_90_Mirror_smallface)
ZEL_TABLE(zfFaceSparseModelTableRoll30)
ZEL_TABLE(zfFaceSparseModelTableRolln30)
ZEL_TABLE(zfFaceModelTable_YAW_Roll_30_sparse)
ZEL_TABLE(zfFaceModelTable_YAW_Roll_30_Mirror_sparse)
