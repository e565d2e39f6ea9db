// The names of object classes, handlers and properties in an infobase, and the sizes of stored values.
#pragma once

#include <cstddef>
#include <cstdint>

#include "filters/kit/codes.h"
#include "manager/tav.h"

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

}  // namespace framework::infobase
