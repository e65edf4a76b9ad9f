/*
 * Finds pages and objects by the start of their identifiers and turns the digits behind it into a
 * stored number. The queries walk the page given by rolePage() and pass objects to takeRole, which
 * both tests and numbers them.
 */
#include "Kv4Prj/book/page/graduation.h"

#include <algorithm>
#include <cstdlib>
#include <cstring>
#include <string>

#include "Kv4Prj/book/inside.h"

int32_t GraduationRoles::hasRole(const char* prefix) { return nameBegins(rolePage().GetPePage(), prefix); }

bool GraduationRoles::takeRole(IKvPrjObjBase& object, const char* prefix, Number number) {
    if (!nameBegins(object.GetPeObj(), prefix)) return false;
    // At most two characters are read: "fr07" gives 7, "fr123" gives 12, and no digits give 0,
    // which WhenGiven does not store.
    const std::string digits = std::string(object.GetPeObj()->GetIdentifier()).substr(std::strlen(prefix), 2);
    const int32_t index = std::max(std::atoi(digits.c_str()), 0);
    if (number == Number::Always || (number == Number::WhenGiven && index > 0)) object.SetPropInt(u"ObjIdx", index);
    return true;
}

int32_t GraduationRoles::queryPhotos(KvObjectList& list, Number number) {
    rolePage().QueryUserImgObjs(list);
    for (IKvPrjObjBase* photo : list)
        if (photo) takeRole(*photo, "fr", number);
    return countOf(list);
}

int32_t GraduationRoles::queryRole(KvObjectList& list, const char* prefix, Number number) {
    HeldObjects all;
    KVPRJ::QueryObjsRecursive(&rolePage(), all, true);
    if (number != Number::WhenGiven) std::ranges::reverse(all);
    for (IKvPrjObjBase* object : all)
        if (takeRole(*object, prefix, number)) list.push_back(share(object).Detach());
    return countOf(list);
}
