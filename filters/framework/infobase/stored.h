// The names under which an infobase keeps what is not records, and whole values of it.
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

// Classes of objects, beside kHandlerObjectsClass.
constexpr char kOleClass[] = "Ole", kDataClass[] = "Data", kNamedPopupClass[] = "Named Popup",
               kTemplateClass[] = "Query Template", kLayoutClass[] = "Page Layout";
constexpr char kHeaderObject[] = "Header", kFooterObject[] = "Footer";
constexpr char kHypergraphicHandler[] = "HyperGraphic", kBitmapHandler[] = "Bitmap";

// Properties of the infobase.
constexpr char kTitleProperty[] = "TTL";            // text and a zero
constexpr char kTitlePageProperty[] = "TPG";        // object ID
constexpr char kWallpaperProperty[] = "WPD";        // object ID, 32-bit value; the last letter names the pane
constexpr char kReconcileProperty[] = "RECONCILE";  // kReconcileSize bytes
constexpr char kHitListProperty[] =
    "HIT";                               // for each column: kColumnSize, width, kind (32 bits each), field ID
constexpr char kFontProperty[] = "FON";  // size (16 bits), character set, family, name
// Texts about the infobase, without a zero, and the codes that begin them.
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

// Properties of objects, beside those of uikit/base/obj.h.
constexpr char kOleVersionProperty[] = "VERSION", kOleLinkedProperty[] = "LINKED",
               kOleIconProperty[] = "ICONIC";
constexpr char kDataNameProperty[] = "NME", kDataTypeProperty[] = "TYP";

// Types of fields, and the buffer for one of the pictures by which their values are shown.
constexpr uint32_t kTextField = 1, kDateField = 4;
constexpr size_t kMaxFieldFormatSize = 2048;

constexpr size_t kMaxNameLength = TAV_NAME_SIZE - 1;
// Popups and notes inside each other.
constexpr size_t kMaxPopupDepth = 32;

struct IdHash {
  size_t operator()(const tagTAVID& id) const {
    return std::hash<std::string_view>()({reinterpret_cast<const char*>(&id), sizeof id});
  }
};
using IdSet = std::unordered_set<tagTAVID, IdHash>;

// Of the infobase itself, or of one object.
class Properties {
 public:
  explicit Properties(tagTAV* infobase) : infobase_(infobase) {}
  Properties(tagTAV* infobase, const tagTAVID& object) : infobase_(infobase), owner_(object) {}

  // None when it is missing.
  std::optional<uint32_t> Size(const char* name) const;
  std::optional<std::string> Read(const char* name) const;
  std::optional<std::string> ReadText(const char* name) const;  // up to its first zero
  std::vector<std::string> ListNames() const;

  // These give the manager's result.
  int32_t Write(const char* name, std::string_view value) const;
  int32_t WriteText(const char* name, std::string_view text) const;  // with a zero behind it
  int32_t Destroy(const char* name) const;

 private:
  const tagTAVID* Owner() const { return owner_ ? &*owner_ : nullptr; }
  uint32_t OwnerKind() const { return owner_ ? 1 : 0; }

  tagTAV* infobase_;
  std::optional<tagTAVID> owner_;
};

// Gives each name of the iterator to `visit` until that answers false, and destroys the iterator. The result
// is 0, or the manager's when the list could not be read to its end.
int32_t VisitNames(tagTAVITERATOR* iterator, const std::function<bool(const char*)>& visit);

using CreateIterator = int32_t (*)(tagTAV*, const char* mask, tagTAVITERATOR**);
// Fills `names` and gives 0 or the manager's result.
int32_t ListNames(tagTAV* infobase, CreateIterator create, std::vector<std::string>* names);
int32_t ListObjects(tagTAV* infobase, const char* className, std::vector<std::string>* names);

// Record text in memory, as tokens. False when it is damaged.
bool ParseRecordText(std::string_view text, TXRPROC proc, void* context);

}  // namespace framework::infobase
