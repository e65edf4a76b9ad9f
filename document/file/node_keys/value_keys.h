#pragma once

// Rows for values that have keys inside.

#include <optional>

#include "document/file/node_keys/key_pass.h"
#include "document/matrix.h"

namespace ProjectEngine {

void sizeKey(KeyPass& keys, Key key, __tag_size& size, bool written);

// Only the elements that differ from the identity's are stored, and a matrix without any is read as none. So where
// owning the identity means something, one of its elements is written all the same.
enum class Identity { LeftOut, Written };
void matrixKey(KeyPass& keys, std::optional<Matrix>& matrix, bool written, Identity identity);

// The insides of two records.
void shadowKeys(KeyPass& keys, tagShadowParam& shadow);
void gradientKeys(KeyPass& keys, tagGrandientParam& gradient);
bool IsDefaultSPParam(const tagShadowParam& shadow);

}  // namespace ProjectEngine
