/*
 * Makes, copies and refreshes the render twin of a picture's mask.
 */
#include "document/content/raster_mask.h"

namespace ProjectEngine {

CPERasterMask::CPERasterMask(CPEContext* context)
    : CPEMaskLF(context), m_twin(makeTwin(PAE::PA_FileMaskCreate, renderContext())) {
    // Called here, because m_twin does not exist yet while the base constructor runs.
    updateTwin();
}

CPERasterMask::CPERasterMask(const CPERasterMask& other)
    : CPEMaskLF(other), m_twin(makeTwin(PAE::PA_FileMaskCopy, other.m_twin.get())) {}

bool CPERasterMask::GetOriginSize(__tag_size* size) { return sizeOfPicture(m_twin.get(), size); }

void CPERasterMask::UpdatePAEFile() { showFileIn(m_twin, PAE::PA_FileMaskCreate); }

}  // namespace ProjectEngine
