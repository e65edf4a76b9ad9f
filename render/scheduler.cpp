/*
 * Runs long work as tasks, one step for each DoStep call, on the thread that calls. The manager
 * keeps a current task and chooses anew once it has none; a step's end or failure is told first to
 * the task's listeners, then to the manager's. The manager's lock is held through the step and the
 * notices, and DoStep takes it again by way of GetCurTask, so it must be recursive.
 */
#include "render/scheduler.h"

#include <atomic>

#include "render/object_list.h"

namespace DozezUveraEngine {
namespace {
std::atomic<uint32_t> nextTaskId = 0;
}

void TaskListeners::AddTaskListener(CTaskListener* listener) {
    const Locked locked(m_listenerLock);
    m_listeners.push_back(listener);
}

void TaskListeners::RemoveTaskListener(CTaskListener* listener) {
    const Locked locked(m_listenerLock);
    std::erase(m_listeners, listener);
}

void TaskListeners::NotifyListeners(TaskMessage message, const Result* failure, CTask* task) {
    const Locked locked(m_listenerLock);
    tellAll(m_listeners, [&](CTaskListener& listener) { listener.OnTaskMsg(message, failure, task); });
}

CTask::CTask(uint32_t priority) : m_id(nextTaskId++), m_priority(priority) {}

Result CTaskMgr::DoStep() {
    const Locked locked(m_lock);
    if (!GetCurTask()) return kFinished;
    const std::shared_ptr<CTask> task = m_current;
    const Result result = task->DoStep();
    if (result == kOk) return kOk;

    const bool finished = result == kFinished;
    task->m_done = finished;
    // The step may have added a task of higher priority, which is then current and must stay so. A
    // failed task stays in place too, and so is tried again.
    if (finished && m_current == task) m_current = nullptr;
    for (TaskListeners* listeners : std::initializer_list<TaskListeners*>{task.get(), this})
        listeners->NotifyListeners(finished ? kTaskFinished : kTaskFailed, finished ? nullptr : &result, task.get());
    return finished ? kOk : result;
}

CTask* CTaskMgr::GetCurTask() {
    const Locked locked(m_lock);
    if (!m_current) OnTasksPrioritiesChanged();
    return m_current.get();
}

CTask* CTaskMgr::GetTaskByID(uint32_t id) {
    const Locked locked(m_lock);
    for (const auto& task : m_tasks)
        if (task->GetTaskID() == id) return task.get();
    return nullptr;
}

void CTaskMgr::AddTask(std::shared_ptr<CTask> task) {
    const Locked locked(m_lock);
    // Only a current task is displaced here: at 500 a newcomer of 600 takes over, and another 600
    // waits. Without one the choice is left to GetCurTask.
    if (m_current && !task->IsDone() && task->GetPriority() > m_current->GetPriority()) m_current = task;
    m_tasks.push_back(std::move(task));
}

void CTaskMgr::RemoveTask(const CTask* task) {
    const Locked locked(m_lock);
    if (m_current.get() == task) m_current = nullptr;
    std::erase_if(m_tasks, [task](const auto& listed) { return listed.get() == task; });
}

void CTaskMgr::RemoveAllTasks() {
    const Locked locked(m_lock);
    m_current = nullptr;
    m_tasks.clear();
}

// Among equals the oldest goes first.
void CTaskMgr::OnTasksPrioritiesChanged() {
    const Locked locked(m_lock);
    // SetPriority tells no manager, so a waiting task's new priority counts only from the next
    // choice made here.
    m_current = nullptr;
    for (const auto& task : m_tasks)
        if (!task->IsDone() && task->GetPriority() > (m_current ? m_current->GetPriority() : 0)) m_current = task;
}

}  // namespace DozezUveraEngine
