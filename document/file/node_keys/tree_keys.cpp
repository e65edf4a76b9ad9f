// The keys of the project, its pages and their objects.

#include "document/file/node_keys/list_keys.h"
#include "document/file/node_keys/node_keys.h"
#include "document/file/node_keys/placement_keys.h"
#include "document/file/pl_owners.h"
#include "document/node/object.h"
#include "document/node/page.h"
#include "document/node/project.h"

namespace ProjectEngine {
namespace {

// projectKeys writes this number in each save. A version read from a file goes to ProjectValues
// and is not written back.
constexpr int32_t kVersion = 1;
// A key is left out where the value equals the one here, and a node whose key is missing keeps
// what it started with. Changing a default therefore changes what existing files mean.
const ElementValues kNewElement;
const ObjectValues kNewObject;

// An empty name writes no key. Its first character is looked at directly, so GetIdentifier must
// not return null. A name that GetID refuses fails the read and leaves the node's name as it was.
void nameKey(KeyPass& keys, CPEIdentifier& node) {
    const auto read = [&](CPrjParser& parser) {
        std::string name;
        if (!parser.GetID(name, CPEIdentifier::kLongestIdentifier)) return false;
        node.storeIdentifier(name);
        return true;
    };
    keys.row(
        ZUI_KEY_NAME_W, *node.GetIdentifier() != 0,
        [&](CZuiSave& saver) { saver.name(ZUI_KEY_NAME_W, node.GetIdentifier()); }, read);
}

// The row is always due, but the writer checks for an empty section itself and then writes
// nothing. The lines go to the saver's texts, and the key holds just the number that AddText
// returns.
void propertiesKey(KeyPass& keys, CPEPropertyManage& properties) {
    const auto write = [&](CZuiSave& saver) {
        const CQuvStringW& lines = properties.GetPropertySection();
        if (!lines.IsEmpty()) saver.integer(ZUI_KEY_PROPERTYID_W, saver.AddText(lines));
    };
    const auto read = [&](CPrjParser& parser) {
        CQuvStringW lines;
        if (!parser.readText(lines)) return false;
        properties.SetPropertySectionIndirect(lines);
        return true;
    };
    keys.row(ZUI_KEY_PROPERTYID_W, kAlways, write, read);
}

void identifierKeys(KeyPass& keys, CPEElement& element) {
    nameKey(keys, element);
    propertiesKey(keys, element.properties());
    userDataKey(keys, element);
}

void elementKeys(KeyPass& keys, CPEElement& element, bool canAttach) {
    ElementValues& values = element.elementValues();
    keys.flag(ZUI_KEY_VISIBLE_W, values.visible, kNewElement.visible);
    keys.flag(ZUI_KEY_ENABLE_W, values.enabled, kNewElement.enabled);
    keys.flag(ZUI_KEY_LOCK_W, values.locked, kNewElement.locked);
    keys.flag(ZUI_KEY_CANCHGVISIBLE_W, values.canShowHide, kNewElement.canShowHide);
    keys.flag(ZUI_KEY_CANCHGOPACITY_W, values.canChangeOpacity, kNewElement.canChangeOpacity);
    keys.number(ZUI_KEY_OPACITY_W, values.opacity, values.opacity != kNewElement.opacity);
    // On a save the answer comes from the caller, not from values.canAttach, and only a refusal is
    // written, as 0. On a read the stored number goes into values.canAttach and the argument has
    // no effect.
    keys.code(ZUI_KEY_CANATTACH_W, 0, !canAttach, [&](int32_t on) { values.canAttach = on != 0; });
    keys.flag(ZUI_KEY_CANCHGZORDER_W, values.canChangeZOrder, kNewElement.canChangeZOrder);
    placementKeys(keys, element.placement(), {.zoomLevels = CPEElement::kZoomLevels, .storesMatrix = true});
}

void dropShadowKey(KeyPass& keys, std::optional<tagShadowParam>& shadow) {
    // The inner rows dereference the shadow, so it has to exist before nested runs. An empty
    // record is thus enough to switch the shadow on.
    if (keys.isReading(ZUI_KEY_SHADOW_W) && !shadow) shadow.emplace();
    keys.nested(ZUI_KEY_SHADOW_W, shadow.has_value(), [&](KeyPass& inner) { shadowKeys(inner, *shadow); });
}

void plKeys(KeyPass& keys, ObjectValues& values, int32_t& plPage) {
    keys.number(ZUI_KEY_PLPAGEID_W, plPage, plPage != kNoPLPage);
    keys.number(ZUI_KEY_PLOTYPE_W, values.plType, values.plType != kNewObject.plType);
    keys.number(ZUI_KEY_PLOSELTYPE_W, values.plSelectType, values.plSelectType != kNewObject.plSelectType);
    // Whatever is not clipped is saved as not clipped: a clip type of 5 is kept as 5 when read,
    // but written as 0.
    keys.code(ZUI_KEY_PLOCLIPTYPE_W, kPLNotClipped, values.plClipType != kPLClipped,
              [&](int32_t type) { values.plClipType = PE_PLOBJ_CLIPTYPE{type}; });
    plFrameKeys(keys, values.frameSize, values.frameSizes);
}

}  // namespace

void userDataKey(KeyPass& keys, CPEWrapBase& node) {
    const auto read = [&](CPrjParser& parser) {
        Bytes blob;
        if (!parser.readBlob(blob)) return false;
        node.setUserData(blob);
        return true;
    };
    keys.row(
        ZUI_KEY_USERDATA_W, !node.userData().empty(),
        [&](CZuiSave& saver) { saver.integer(ZUI_KEY_USERDATA_W, saver.GetUserDataID(node.userData())); }, read);
}

// Its properties have no key: they are a blob with a fixed id.
void projectKeys(KeyPass& keys, CPEProject& project) {
    ProjectValues& values = project.projectValues();
    keys.code(ZUI_KEY_VERSION_W, kVersion, kAlways, [&](int32_t version) { values.version = version; });
    nameKey(keys, project);
    userDataKey(keys, project);
    keys.number(ZUI_KEY_LOCK_W, values.locked, values.locked);
    keys.number(ZUI_KEY_FILTER_W, values.filter, values.filter > kNoFilter);
    keys.text(ZUI_KEY_DESCRIPTION_W, values.description, !values.description.IsEmpty());
}

void pageKeys(KeyPass& keys, CPEPage& page) {
    PageValues& values = page.pageValues();
    identifierKeys(keys, page);
    keys.flag(ZUI_KEY_LOCK_W, page.elementValues().locked, kNewElement.locked);
    keys.number(ZUI_KEY_SCALMODE_W, values.mode, kAlways);
    listKeys(keys, {.item = ZUI_KEY_LYTPAGE_W}, values.designSizes, kAlways, [](KeyPass&, SizeAlone&) {});
    sizeKey(keys, ZUI_KEY_SIZE_W, values.designSize, needsPlainKeys(values.mode, values.designSizes));
    keys.text(ZUI_KEY_DESCRIPTION_W, values.description, !values.description.IsEmpty());
    // A page takes the keys of an element when it is read, but saves none of them except the lock,
    // which has its own row above.
    if (!keys.saver()) elementKeys(keys, page, true);
}

void objectKeys(KeyPass& keys, CPEObject& object, int32_t& plPage) {
    ElementValues& element = object.elementValues();
    ObjectValues& values = object.objectValues();
    identifierKeys(keys, object);
    elementKeys(keys, object, object.CanAttach());
    keys.flag(ZUI_KEY_CANCHGPADDING_W, values.canChangePadding, kNewObject.canChangePadding);
    keys.colour(ZUI_KEY_PADDING_W, values.padding, values.usePadding);
    // The presence of the key says that padding is in use, so padd{#0} switches it on although its
    // colour is 0.
    if (keys.isReading(ZUI_KEY_PADDING_W)) values.usePadding = true;
    keys.number(ZUI_KEY_SELECTTYPE_W, values.selectType, values.selectType != kNewObject.selectType);
    keys.flag(ZUI_KEY_USEINNERSHADOW_W, element.innerShadowOn, kNewElement.innerShadowOn);
    keys.number(ZUI_KEY_OBJTYPE_W, values.type, values.type != kNewObject.type);
    // A non-zero number makes the object a placeholder, while 0 leaves the type that another key
    // has set: otyp{#2} with plch{#0} stays 2.
    keys.code(ZUI_KEY_PLACEHOLDER_W, 1, object.BePlaceholder(), [&](int32_t on) {
        if (on) values.type = kPlaceholderObject;
    });
    keys.nested(ZUI_KEY_INNERSHADOW_W, !IsDefaultSPParam(element.innerShadow),
                [&](KeyPass& inner) { shadowKeys(inner, element.innerShadow); });
    dropShadowKey(keys, element.dropShadow);
    // isPL must be settled before this call: without it the PL rows do not run, and a pgid in an
    // ordinary object is passed over like an unknown key.
    if (values.isPL) plKeys(keys, values, plPage);
}

}  // namespace ProjectEngine
