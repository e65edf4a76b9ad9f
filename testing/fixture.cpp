#include "testing/fixture.h"

// Not inline: with the build folder's name in them, no two checkouts could share their compiled tests.
std::string fixturePath(const std::string& name) { return std::string(ZEL_FIXTURES) + "/" + name; }
