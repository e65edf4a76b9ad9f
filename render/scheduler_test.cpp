/*
 * Drives the task manager with scripted tasks and checks, by a shared log of letters, the order of
 * turns, the retry after a failure and who is told.
 */
#include "render/scheduler.h"

#include <gtest/gtest.h>

#include <string>

namespace DozezUveraEngine {
namespace {

// Writes its name for each step, and answers what it was given, in turn.
struct Scripted final : CTask {
    Scripted(uint32_t priority, char name, std::string& log, std::vector<Result> answers = {kOk, kFinished})
        : CTask(priority), name(name), log(log), answers(std::move(answers)) {}
    Result DoStep() override {
        log += name;
        // A step beyond the script throws, so a task that is run after its end fails the test.
        return answers.at(steps++);
    }
    char name;
    std::string& log;
    std::vector<Result> answers;
    size_t steps = 0;
};

TEST(Tasks, TheHighestGoesFirstAndAmongEqualsTheOldest) {
    std::string log;
    CTaskMgr tasks;
    tasks.AddTask(std::make_shared<Scripted>(0, 'z', log));
    tasks.AddTask(std::make_shared<Scripted>(500, 'a', log));
    tasks.DoStep();
    // The first step has logged a. Now b displaces it, and c only equals b and waits: bb, cc, then
    // a's second step. At priority 0, z never runs.
    for (const char name : {'b', 'c'}) tasks.AddTask(std::make_shared<Scripted>(600, name, log));
    while (tasks.DoStep() == kOk) continue;
    EXPECT_EQ(log, "abbcca");
    EXPECT_TRUE(tasks.IsDone());
}

TEST(Tasks, AFailedStepIsToldAndTriedAgain) {
    struct Listener : CTaskListener {
        void OnTaskMsg(TaskMessage message, const Result* failure, CTask*) override {
            log += message == kTaskFailed ? std::to_string(*failure) : ".";
        }
        std::string log;
    } listener;
    CTaskMgr tasks;
    const auto task = std::make_shared<Scripted>(500, 'a', listener.log, std::vector{kNoMemory, kFinished});
    task->AddTaskListener(&listener);
    tasks.AddTaskListener(&listener);
    tasks.AddTask(task);
    for (const Result expected : {kNoMemory, kOk, kFinished}) EXPECT_EQ(tasks.DoStep(), expected);
    // The code 4 and the final dot come twice each, once through the task's listeners and once
    // through the manager's.
    EXPECT_EQ(listener.log, "a44a..");
    EXPECT_EQ(tasks.GetTaskByID(task->GetTaskID()), task.get());
}

}  // namespace
}  // namespace DozezUveraEngine
