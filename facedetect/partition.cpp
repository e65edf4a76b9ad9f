#include "facedetect/partition.h"

#include <cstring>

namespace {

struct Node {
    Node* parent;
    const void* element;  // null: stands apart
    int32_t rank;         // of a root; later the complement of its class
};

Node* rootOf(Node* node) {
    while (node->parent) node = node->parent;
    return node;
}

void pointAt(Node* node, Node* root) {
    while (node != root) {
        Node* next = node->parent;
        node->parent = root;
        node = next;
    }
}

// Every pair both ways: the test need not be symmetric.
void connect(ZFSeq* nodes, ZFSameClass same, void* user) {
    ZFSeqReader outer;
    zfStartReadSeq(nodes, &outer);
    while (auto* node = static_cast<Node*>(zfReadSeqElem(&outer))) {
        if (!node->element) continue;
        Node* root = rootOf(node);
        ZFSeqReader inner;
        zfStartReadSeq(nodes, &inner);
        while (auto* other = static_cast<Node*>(zfReadSeqElem(&inner))) {
            if (other == node || !other->element || !same(node->element, other->element, user)) continue;
            Node* otherRoot = rootOf(other);
            if (otherRoot == root) continue;
            if (root->rank <= otherRoot->rank) {
                otherRoot->rank += root->rank == otherRoot->rank;
                root->parent = otherRoot;
                root = otherRoot;
            } else {
                otherRoot->parent = root;
            }
            pointAt(other, root);
            pointAt(node, root);
        }
    }
}

}  // namespace

int32_t gvrt_zfPartitionSeq(MMemContext memory, ZFSeq* sequence, ZFMemStorage* storage, ZFSeq** labels,
                            ZFSameClass same, void* user, bool skipNegative) {
    if (labels) *labels = nullptr;
    if (!sequence || !labels || !same) return 0;
    if (!storage) storage = sequence->storage;
    if (!storage) return 0;
    ZFMemStorage* passing = gvrt_zfCreateChildMemStorage(storage, memory);
    ZFSeq* nodes = gvrt_zfCreateSeq(0, sizeof(ZFSeq), sizeof(Node), passing, memory);
    ZFSeq* found = gvrt_zfCreateSeq(0, sizeof(ZFSeq), sizeof(int32_t), storage, memory);
    int32_t classes = 0;
    bool complete = nodes && found;
    if (complete) {
        ZFSeqReader reader;
        zfStartReadSeq(sequence, &reader);
        while (const void* element = zfReadSeqElem(&reader)) {
            int32_t first = 0;
            if (skipNegative) std::memcpy(&first, element, sizeof first);
            const Node node = {nullptr, first < 0 ? nullptr : element, 0};
            complete = complete && gvrt_zfSeqPush(nodes, &node, memory);
        }
    }
    if (complete) {
        connect(nodes, same, user);
        ZFSeqWriter writer;
        zfStartAppendToSeq(found, &writer);
        ZFSeqReader reader;
        zfStartReadSeq(nodes, &reader);
        while (auto* node = static_cast<Node*>(zfReadSeqElem(&reader))) {
            int32_t label = -1;
            if (node->element) {
                Node* root = rootOf(node);
                if (root->rank >= 0) root->rank = ~classes++;
                label = ~root->rank;
            }
            complete = complete && zfWriteSeqElem(&writer, &label, memory);
        }
        zfEndWriteSeq(&writer);
    }
    gvrt_zfReleaseMemStorage(&passing, memory);
    if (!complete) return 0;
    *labels = found;
    return classes;
}
