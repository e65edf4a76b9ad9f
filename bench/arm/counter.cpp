// A plugin for qemu-arm that counts instructions. The program under it sees the counter in a file that both map:
//   qemu-arm -plugin counter.so,counter=FILE[,profile=on] PROGRAM FILE
// With a profile it prints at the end which functions took the most since the program last cleared the file. Names are
// those of the program itself: shared libraries and generated code have none.

#include <fcntl.h>
#include <unistd.h>

#include <algorithm>
#include <cstdint>
#include <cstdio>
#include <map>
#include <string>
#include <string_view>
#include <vector>

#include "bench/arm/counters.h"

// What is needed of qemu's interface for plugins, version 1. No package has its header.
extern "C" {
using Block = struct qemu_plugin_tb;
using Instruction = struct qemu_plugin_insn;
void qemu_plugin_register_vcpu_tb_trans_cb(uint64_t id, void (*translated)(uint64_t id, Block*));
void qemu_plugin_register_vcpu_tb_exec_inline(Block*, int operation, uint64_t* counter, uint64_t add);
void qemu_plugin_register_atexit_cb(uint64_t id, void (*ended)(uint64_t id, void*), void*);
size_t qemu_plugin_tb_n_insns(const Block*);
Instruction* qemu_plugin_tb_get_insn(const Block*, size_t);
const char* qemu_plugin_insn_symbol(const Instruction*);

[[gnu::visibility("default")]] int qemu_plugin_version = 1;
[[gnu::visibility("default")]] int qemu_plugin_install(uint64_t id, const void*, int count, char** arguments);
}

namespace {

constexpr int kAdd = 0;
uint64_t* counters;
std::map<std::string, uint64_t*> functions;

void count(uint64_t, Block* block) {
    qemu_plugin_register_vcpu_tb_exec_inline(block, kAdd, counters, qemu_plugin_tb_n_insns(block));
}

void countByFunction(uint64_t id, Block* block) {
    count(id, block);
    const char* const name = qemu_plugin_insn_symbol(qemu_plugin_tb_get_insn(block, 0));
    uint64_t*& counter = functions[name ? name : "(elsewhere)"];
    if (!counter) counter = counters + std::min(functions.size(), kCounters - 1);
    qemu_plugin_register_vcpu_tb_exec_inline(block, kAdd, counter, qemu_plugin_tb_n_insns(block));
}

void printFunctions(uint64_t, void*) {
    std::vector<std::pair<uint64_t, std::string>> most;
    for (const auto& [name, counter] : functions) most.emplace_back(*counter, name);
    std::sort(most.rbegin(), most.rend());
    most.resize(std::min<size_t>(most.size(), 30));
    for (const auto& [instructions, name] : most)
        std::fprintf(stderr, "%12.3f million  %s\n", static_cast<double>(instructions) / 1e6, name.c_str());
}

}  // namespace

int qemu_plugin_install(uint64_t id, const void*, int count, char** arguments) {
    bool profile = false;
    for (int i = 0; i < count; ++i) {
        const std::string_view argument = arguments[i];
        if (argument == "profile=on") profile = true;
        if (!argument.starts_with("counter=")) continue;
        const int file = open(arguments[i] + 8, O_RDWR | O_CREAT, 0600);
        if (file < 0 || ftruncate(file, kCounters * sizeof *counters) != 0) return 1;
        counters = mapCounters(file);
        close(file);
    }
    if (!counters) return 1;
    qemu_plugin_register_vcpu_tb_trans_cb(id, profile ? countByFunction : ::count);
    if (profile) qemu_plugin_register_atexit_cb(id, printFunctions, nullptr);
    return 0;
}
