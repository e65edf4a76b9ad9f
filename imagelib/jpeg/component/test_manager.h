/*
 * Sets up a component manager for a test with one creation function registered for JPEG, and
 * destroys it at the end of the scope.
 */
#pragma once

#include <gtest/gtest.h>

#include "imagelib/components/manager.h"

// A component manager that knows one codec for JPEG files.
class TestManager {
public:
    TestManager(uint32_t id, uint32_t type, MComponentCreate create) {
        EXPECT_EQ(ZMCM_Create(nullptr, &m_handle), kOk);
        EXPECT_EQ(ZMCM_RegisterEx(m_handle, id, type, kSubtypeJpeg, kPriorityBuiltIn, create), kOk);
    }
    ~TestManager() { ZMCM_Destroy(m_handle); }
    // A copy would hold the same handle and destroy it twice.
    TestManager(const TestManager&) = delete;
    TestManager& operator=(const TestManager&) = delete;
    operator ZMCMHandle() const { return m_handle; }

private:
    ZMCMHandle m_handle = nullptr;
};
