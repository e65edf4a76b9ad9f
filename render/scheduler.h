#pragma once

#include <memory>
#include <vector>

#include "platform/result.h"
#include "render/mutex.h"

// The renderer starts no thread. Long work is cut into steps, and the task manager decides whose turn it is.

namespace DozezUveraEngine {

class CTask;

enum TaskMessage : uint32_t {
    kTaskFinished = 1,
    kTaskFailed = 2,  // with the step's code
};

class CTaskListener {
public:
    virtual void OnTaskMsg(TaskMessage message, const Result* failure, CTask* task) = 0;

protected:
    ~CTaskListener() = default;
};

// Listeners are not owned. Any thread may come and go.
class TaskListeners {
public:
    void AddTaskListener(CTaskListener* listener);
    void RemoveTaskListener(CTaskListener* listener);
    void NotifyListeners(TaskMessage message, const Result* failure, CTask* task);

private:
    Mutex m_listenerLock;
    std::vector<CTaskListener*> m_listeners;
};

class CTask : public TaskListeners {
public:
    static constexpr uint32_t kUsualPriority = 500;

    explicit CTask(uint32_t priority = kUsualPriority);
    virtual ~CTask() = default;

    uint32_t GetTaskID() const { return m_id; }
    // The highest goes first; 0 never runs.
    uint32_t GetPriority() const { return m_priority; }
    void SetPriority(uint32_t priority) { m_priority = priority; }
    bool IsDone() const { return m_done; }

private:
    friend class CTaskMgr;
    // 0 while work remains, kFinished at the end. After a failure it is called again.
    virtual Result DoStep() = 0;

    const uint32_t m_id;
    uint32_t m_priority;
    bool m_done = false;
};

// Any thread may add and remove tasks; it waits for a step that runs on another. A step may remove its own task, which
// then lives until the step is over.
class CTaskMgr : public TaskListeners {
public:
    // 4 when there is no lock to be had.
    Result PrepareForDoStep() const { return m_lock.exists() ? kOk : kNoMemory; }
    // One step of the current task: 0 or its failure. kFinished when no task is left to do.
    Result DoStep();
    bool IsDone() { return !GetCurTask(); }
    CTask* GetCurTask();
    CTask* GetTaskByID(uint32_t id);

    // A task that is done stays until it is removed.
    void AddTask(std::shared_ptr<CTask> task);
    void RemoveTask(const CTask* task);
    void RemoveAllTasks();
    void OnTasksPrioritiesChanged();

private:
    Mutex m_lock;
    std::vector<std::shared_ptr<CTask>> m_tasks;
    std::shared_ptr<CTask> m_current;
};

}  // namespace DozezUveraEngine
