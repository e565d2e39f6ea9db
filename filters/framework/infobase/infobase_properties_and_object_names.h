// The names of objects and properties in an infobase, and functions that read and write them.
#pragma once

#include <cstdint>
#include <functional>
#include <optional>
#include <string>
#include <string_view>
#include <unordered_set>
#include <vector>

#include "filters/kit/codes.h"
#include "manager/tav.h"
#include "uikit/base/obj.h"

namespace framework::infobase {

// Object classes. Objects that have a handler belong to another class, kHandlerObjectsClass
// (uikit/base/obj.h).
constexpr char kOleClass[] = "Ole", kDataClass[] = "Data", kNamedPopupClass[] = "Named Popup",
               kTemplateClass[] = "Query Template", kLayoutClass[] = "Page Layout";
constexpr char kHeaderObject[] = "Header", kFooterObject[] = "Footer";
constexpr char kHypergraphicHandler[] = "HyperGraphic", kBitmapHandler[] = "Bitmap";

// Names of the infobase's properties. The comments describe their values.
constexpr char kTitleProperty[] = "TTL";      // text with a terminating zero
constexpr char kTitlePageProperty[] = "TPG";  // object ID
// The wallpaper of a window. The last letter of the name stands for the window: 'D' is the document.
constexpr char kWallpaperProperty[] = "WPD";        // object ID, 32-bit value
constexpr char kReconcileProperty[] = "RECONCILE";  // kReconcileSize bytes
// The columns of the hit list. For each of them, the value contains kColumnSize, the width and the kind (32
// bits each), and the ID of a field.
constexpr char kHitListProperty[] = "HIT";
constexpr char kFontProperty[] = "FON";  // size (16 bits), character set, family, name
// Properties that contain text about the infobase, such as its author, and the filter code for each property.
// The text has no terminating zero.
struct InformationProperty {
  TFCODE code;
  const char* property;
};
constexpr InformationProperty kInformationProperties[] = {{TF_AUTHOR, "ATH"},
                                                          {TF_SUBJECT, "SBJ"},
                                                          {TF_ABSTRACT, "ABS"},
                                                          {TF_REMARK, "CMM"},
                                                          {TF_DEFAULT_QUERY, "QRY"}};
constexpr size_t kReconcileSize = 8;
constexpr uint32_t kColumnSize = 28;

// Properties of objects, in addition to those in uikit/base/obj.h.
constexpr char kOleVersionProperty[] = "VERSION", kOleLinkedProperty[] = "LINKED",
               kOleIconProperty[] = "ICONIC";
constexpr char kDataNameProperty[] = "NME", kDataTypeProperty[] = "TYP";

// Types of fields, and the buffer size for a field's format, which determines how its values are displayed.
constexpr uint32_t kTextField = 1, kDateField = 4;
constexpr size_t kMaxFieldFormatSize = 2048;

constexpr size_t kMaxNameLength = TAV_NAME_SIZE - 1;
// maximum nesting depth of popups and notes
constexpr size_t kMaxPopupDepth = 32;

struct IdHash {
  size_t operator()(const tagTAVID& id) const {
    return std::hash<std::string_view>()({reinterpret_cast<const char*>(&id), sizeof id});
  }
};
using IdSet = std::unordered_set<tagTAVID, IdHash>;

// The properties of an infobase or of one of its objects.
class Properties {
 public:
  explicit Properties(tagTAV* infobase) : infobase_(infobase) {}
  Properties(tagTAV* infobase, const tagTAVID& object) : infobase_(infobase), owner_(object) {}

  // These functions return an empty result if the property doesn't exist.
  std::optional<uint32_t> Size(const char* name) const;
  std::optional<std::string> Read(const char* name) const;
  std::optional<std::string> ReadText(const char* name) const;  // returns the value up to the first zero
  std::vector<std::string> ListNames() const;

  // These functions return the manager's result.
  int32_t Write(const char* name, std::string_view value) const;
  int32_t WriteText(const char* name, std::string_view text) const;  // adds a terminating zero to the text
  int32_t Destroy(const char* name) const;

 private:
  const tagTAVID* GetOwner() const { return owner_ ? &*owner_ : nullptr; }
  uint32_t GetOwnerKind() const { return owner_ ? 1 : 0; }

  tagTAV* infobase_;
  std::optional<tagTAVID> owner_;
};

// Calls `visit` for each name until it returns false. Destroys the iterator. Returns 0, or the manager's
// error if not all names could be read.
int32_t VisitNames(tagTAVITERATOR* iterator, const std::function<bool(const char*)>& visit);

using CreateIterator = int32_t (*)(tagTAV*, const char* mask, tagTAVITERATOR**);
// These functions add the names of all items or objects to `names`, and return 0 or the manager's error.
int32_t ListNames(tagTAV* infobase, CreateIterator createIterator, std::vector<std::string>* names);
int32_t ListObjects(tagTAV* infobase, const char* className, std::vector<std::string>* names);

// Calls `find`, which returns the ID of an item. If the item doesn't exist, calls `add`. Both return the
// manager's result.
template <class Find, class Add>
int32_t FindOrAdd(Find find, Add add) {
  int32_t result = find();
  if (result == TAV_NOT_FOUND) result = add();
  // TAV_EXISTS means that another user has saved an item with this name in the meantime. `add` has loaded
  // this item, so `find` can find it now.
  return result == TAV_EXISTS ? find() : result;
}

// Reports whether an item could not be added because another user has added one with the same name. That user
// may not have saved yet.
constexpr bool IsNameTaken(int32_t result) {
  return result == TAV_EXISTS || result == TAV_IN_USE;
}
// Calls `add`, which returns the manager's result. If the name is taken, appends a number to `name` and tries
// again. There is no other way to find a free name.
int32_t AddWithFreeName(std::string* name, const std::function<int32_t(const char*)>& add);

// Converts record text in memory to tokens, which are passed to `proc`. Returns false if the text is damaged.
bool ParseRecordText(std::string_view text, TXRPROC proc, void* context);

}  // namespace framework::infobase
