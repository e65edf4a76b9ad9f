/*
 * Sets up two fixtures for tests: a catalogue that is driven directly, and a product manager that
 * is started and watched through its callback. TestCatalog joins the catalogue to its
 * configuration through an owner link, so files can be loaded and updated without a manager.
 * TestFramework hands itself to the manager as the callback's user pointer. The reported steps are
 * kept behind a mutex, and a test collects them by waiting in steps.
 */
#pragma once

// Stand-ins for what surrounds the products.

#include <gtest/gtest.h>

#include <chrono>
#include <condition_variable>
#include <mutex>
#include <string>
#include <utility>
#include <vector>

#include "platform/text.h"
#include "products/catalog/object.h"
#include "products/manager/manager.h"
#include "testing/catalog_files.h"

// A catalogue with a configuration, as the common manager keeps it.
struct TestCatalog {
    TestCatalog() {
        config->Init(u"", u"", u"", u"", u"en", u"S1");
        owner->set(object, config);
        object->SetORPMgr(owner);
    }
    // The link is cut while object and config are still held; the members go afterwards, in
    // reverse order of declaration.
    ~TestCatalog() { owner->cut(); }

    uint32_t load(const std::string& path) { return object->Init(toUtf16(path).c_str()); }
    uint32_t update(const std::string& path) { return object->Update(toUtf16(path).c_str()); }
    CKVAutoPtr<OrderProducts::IProduct> product(uint32_t id) {
        OrderProducts::IProduct* found = nullptr;
        object->GetProductByID(id, &found);
        CKVAutoPtr<OrderProducts::IProduct> held;
        // found stays null unless the lookup fills it, and the holder is then empty.
        held.Attach(found);
        return held;
    }

    const CKVAutoPtr<OrderProducts::CGlobalConfig> config = OrderProducts::MakeOpr<OrderProducts::CGlobalConfig>();
    const CKVAutoPtr<OrderProducts::CProductCatalog> object = OrderProducts::MakeOpr<OrderProducts::CProductCatalog>();
    const OrderProducts::OwnerLinkPtr owner = std::make_shared<OrderProducts::OwnerLink>();
};

// Starts the product manager as the framework does, and writes down what it reports.
class TestFramework {
public:
    using Steps = std::vector<std::pair<uint32_t, int32_t>>;

    TestFramework() { Create_ProductMgr(&manager); }
    virtual ~TestFramework() {
        Stop_ProductMgr(this);
        manager->Release();
    }
    TestFramework(const TestFramework&) = delete;
    TestFramework& operator=(const TestFramework&) = delete;

    int32_t start(const std::string& catalogPath) {
        Rovenqua::tagAppInfo info{};
        const std::u16string path = toUtf16(catalogPath);
        // copy writes no terminator; the zero-filled info supplies it, and a longer path is cut
        // after 259 units.
        path.copy(info.catalogPath, 259);
        return manager->Start(&info, notify, this, 0);
    }
    // Waits until this many steps have come.
    Steps steps(size_t count) {
        std::unique_lock guard(m_lock);
        // After 30 seconds without enough steps the test is marked as failed but goes on, so the
        // result can be shorter than count.
        EXPECT_TRUE(m_changed.wait_for(guard, std::chrono::seconds(30), [&] { return m_steps.size() >= count; }));
        return m_steps;
    }
    CKVAutoPtr<Rovenqua::IOrderProduct> product(uint32_t id) {
        CKVAutoPtr<Rovenqua::IOrderProduct> held;
        held.Attach(manager->QueryOrderProduct(id));
        return held;
    }

    Rovenqua::IProductMgr* manager = nullptr;

protected:
    virtual void onStep(uint32_t) {}

private:
    static void notify(uint32_t step, Result result, int32_t, void* user) {
        auto* self = static_cast<TestFramework*>(user);
        // The hook runs before the lock is taken, so a slow one does not hold up readers. It also
        // runs before the step is recorded, so the hooks of the steps that a test has received are
        // done.
        self->onStep(step);
        const std::lock_guard guard(self->m_lock);
        self->m_steps.emplace_back(step, static_cast<int32_t>(result));
        self->m_changed.notify_all();
    }

    std::mutex m_lock;
    std::condition_variable m_changed;
    Steps m_steps;
};
