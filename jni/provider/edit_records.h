#pragma once

// The objects of an edited page. Nothing is prepared yet.

struct EditPage {};
