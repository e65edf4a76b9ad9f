// Until layouts are there: rows of photos. The real ones take their place by themselves; then this file goes.

#include "Kv4Prj/layout/area/layout_manager_stand_in_test.cpp"
