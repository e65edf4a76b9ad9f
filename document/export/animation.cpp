/*
 * Builds the JSON text that says where the objects of type kUserImageObject lie, for an animation.
 * GetAnimationJson walks the pages in order, and one overload of describe writes an entry for each
 * page that has such objects, the other an entry for each object. All of them append to the same
 * formatter, so each start must keep its matching end. The text is handed out only if some page
 * had an entry.
 */
#include "document/export/animation.h"

#include <algorithm>
#include <string>
#include <vector>

#include "document/content/layer.h"
#include "document/node/object.h"
#include "document/node/page.h"
#include "document/node/project.h"
#include "document/util/json.h"
#include "foundation/files.h"
#include "platform/rect.h"

namespace ProjectEngine {
namespace {

// The order in which the page visits its elements becomes the order of the entries in the JSON.
// Elements that are no objects give null and are passed over.
std::vector<CPEObject*> userImagesOf(CPEPage& page) {
    std::vector<CPEObject*> found;
    page.forEachElement([&found](CPEElement& element) {
        CPEObject* object = element.asObject();
        if (object && object->objectValues().type == kUserImageObject) found.push_back(object);
    });
    return found;
}

// From the page's paper into the space of the description.
tagUserImageInfo requestFor(const CPEPage& page, const tagAnimationJsonParam& space) {
    tagUserImageInfo request;
    const __tag_size paper = page.GetPaperSize();
    // An empty area in the description stands for the whole paper.
    request.area = isEmpty(space.area) ? __tag_rect{0, 0, paper.cx, paper.cy} : space.area;
    // The smaller ratio wins, so that the area fits the space both ways: an area of 1200 x 2400 in
    // a space of 300 x 1000 gives min(0.25, 0.417) = 0.25. If the paper is empty too, the scale
    // keeps its default and nothing is divided by zero.
    if (const __tag_rect& area = request.area; !isEmpty(area))
        request.scale = std::min(space.width / (static_cast<double>(area.right) - area.left),
                                 space.height / (static_cast<double>(area.bottom) - area.top));
    return request;
}

// The info comes by value with area and scale set, and the object fills in the placement. An
// object that refuses is left before anything is written, so no half entry stays behind.
void describe(CJsonFormater& json, CPEObject& object, tagUserImageInfo info) {
    if (!object.ExportUserImageInfo(&info)) return;
    json.StartObject(nullptr);
    json.InsertValue(u"t", 0);
    json.InsertValue(u"w", info.placement.rx);
    json.InsertValue(u"h", info.placement.ry);
    json.InsertValue(u"a", Radian2Degree(info.placement.rot));
    json.InsertValue(u"dx", info.placement.dx);
    json.InsertValue(u"dy", info.placement.dy);
    // Just the name goes out, without its folder. Without a path the key is missing.
    if (const char16_t* path = object.GetImage()->GetFSRef()) json.InsertString(u"file", PathFindFileName(path));
    json.EndObject();
}

// A page of the project is a spread: two pages of the share file.
bool describe(CJsonFormater& json, CPEPage& page, int32_t index, const tagAnimationJsonParam& space) {
    const std::vector<CPEObject*> objects = userImagesOf(page);
    if (objects.empty()) return false;
    json.StartObject(nullptr);
    json.StartArray(u"pidlist");
    // Index 0 gives 1 and 2, index 1 gives 3 and 4. Pages without an entry still use up their two
    // numbers.
    json.InsertValue(nullptr, 2 * index + 1);
    json.InsertValue(nullptr, 2 * index + 2);
    json.EndArray();
    json.InsertValue(u"pw", space.width);
    json.InsertValue(u"ph", space.height);
    json.StartArray(u"animation");
    for (CPEObject* object : objects) describe(json, *object, requestFor(page, space));
    json.EndArray();
    json.EndObject();
    return true;
}

}  // namespace

char16_t* GetAnimationJson(CPEProject& project, const tagAnimationJsonParam* space) {
    if (!space) return nullptr;
    CJsonFormater json;
    json.StartObject(nullptr);
    json.StartArray(u"animationlist");
    bool any = false;
    // The operator |= does not stop at the first true, so the pages after it are described as
    // well.
    for (int32_t i = 0; i < project.GetPageCount(); ++i) any |= describe(json, *project.GetPage(i), i, *space);
    json.EndArray();
    json.EndObject();
    return any ? UtilStrDuplicate(json.text()) : nullptr;
}

}  // namespace ProjectEngine
