#pragma once

#include <optional>

#include "document/content/buffers.h"
#include "document/file/path_expression.h"
#include "document/node/node.h"
#include "document/node/pixel_source.h"
#include "document/placement/transform.h"

namespace ProjectEngine {

class CPEObject;

// What is stored of a picture file.
struct FileValues {
    CPEFile file;
    // The stored form of a path that led nowhere, to be written back as it is. A copy has none.
    CQuvStringW unresolved;
    PEPathType pathType = kPathUnset;
    PE_BUFFER_TYPE bufferType = kBufferUnknown;
};

// What layers and masks have in common: they lie in one object, and may show a picture file.
// What a kind does not have answers false.
class CPEContent : public CPEWrapBase, public CPETransform, public PixelSource {
public:
    FileValues& fileValues() { return m_file; }
    const FileValues& fileValues() const { return m_file; }
    void ZUIParseEnd() override;

    // The object holds this node, and says so. Null when it lets go.
    CPEObject* owner() const { return m_owner; }
    virtual void SetParent(CPEObject* object) { m_owner = object; }
    CPEPage* GetFirstPage() override;
    CPEPage* GetRootPage() override;
    bool IsLocked() const override;

    // --- The file. A path that leads to no file is kept, and shows nothing.

    virtual bool UseFile() const { return false; }
    const char16_t* GetFSRef() const { return UseFile() ? m_file.file.GetFSRef() : nullptr; }
    bool SetFSRef(const char16_t* path);
    PEPathType GetPathType() const { return m_file.pathType; }
    bool SetPathType(PEPathType type);
    PE_BUFFER_TYPE GetBufferType() { return m_reference.GetBufferType(); }
    virtual bool GetOriginSize(__tag_size*) { return false; }

    // --- Tiles, and the masks that give them their frame

    virtual bool GetFrameSize(__tag_size*) { return false; }
    virtual bool SetFrameSize(const __tag_size*) { return false; }
    virtual PE_LAYER_STYLE tileStyle() const { return kTileNone; }
    virtual bool setTileStyle(PE_LAYER_STYLE) { return false; }

    // --- Placement

    // The node's matrix times all above it: up to the display, or up to the paper.
    std::optional<Matrix> GetRTTransform(bool toDisplay);
    void PrepareRequestData() override { GetTransform(); }

protected:
    CPEContent(CPEContext* context, ZoomLevels levels);
    CPEContent(const CPEContent& other);

    PAE::IPAContext* renderContext() const;
    void dirtyOwner(uint32_t bits);
    tagDPOINT ConvertOFPoint(tagDPOINT point) override;

    // All stored values but the file go to the twin.
    virtual void updateTwin() = 0;
    // The twin shows the node's file from now on, or nothing.
    virtual void UpdatePAEFile() {}
    // After the twin has let go of the old source.
    virtual void PostSetFSRef() = 0;
    virtual bool hasStream() const { return false; }
    void setFile(const CPEFile& file);

    // For the twins that cannot be told to forget their picture: without a file, a new one takes their place.
    template <class Interface>
    void showFileIn(Twin<Interface>& twin, Result (*create)(PAE::IPAContext*, Interface**)) {
        if (const auto path = existingFile(); path && twin) {
            twin->SetFilePath(*path);
            return;
        }
        twin = makeTwin(create, renderContext());
        introduceTwin();
    }
    template <class Interface>
    static bool sizeOfPicture(Interface* twin, __tag_size* size) {
        __tag_size read{};
        if (!size || !twin || twin->GetOriSize(&read.cx, &read.cy) != kOk || !hasArea(read)) return false;
        *size = read;
        return true;
    }

    // These map through the object, and take it for the identity where it has no matrix.
    Matrix objectMatrix(bool toDisplay) const;
    Matrix objectMatrixAt(const tagPELayoutInfo& at) const;
    // What a gesture makes of the matrix. The centre is in the object's space.
    std::optional<Matrix> movedBy(tagPOINT offset);
    std::optional<Matrix> zoomedBy(double factor, tagDPOINT center);
    // The twin's box, cut to the display.
    bool boundsOnDisplay(__tag_rect* bounds);

private:
    // Nothing for no file, and for one that is not there.
    std::optional<CQuvStringA> existingFile() const;
    void introduceTwin();

    CPEObject* m_owner = nullptr;
    FileValues m_file;
    CBufferRef m_reference{this};
};

}  // namespace ProjectEngine
