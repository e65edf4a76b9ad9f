#pragma once

// What the book's interfaces speak of without looking inside.

#include <vector>

namespace ProjectEngine {
class IObject;
class IPage;
class IProject;
}  // namespace ProjectEngine

class CPEPropertyWrapper;
class CTagPackageData;
struct IKv4BookPage;
struct IKv4BookPrj;
struct IKv4Prj;
struct IKv4PrjFactory;
struct IKv4PrjPage;
struct IKvPrjObjBase;
struct IKvPrjObjSmartPhotoLayout;
struct SUBFRAME_FILE_NODE;

// Each entry holds one reference.
using KvObjectList = std::vector<IKvPrjObjBase*>;
