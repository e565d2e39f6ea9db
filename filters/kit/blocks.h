// Structs that can be passed as arguments of a code (codes.h). Set only the members that you need:
//
//   const FLTJUMPLINK link{.destination = "Index"};
//   SendCode(TF_JUMP_LINK, &link);
//
// Any pointer may be null. If a link's style is null or empty, the link gets the default style for its type.
// If an ID is null, the infobase assigns one. Lengths are in twips (1/1440 inch).
#pragma once

#include <concepts>
#include <cstdint>
#include <string>
#include <string_view>

#include "common/txr.h"
#include "filters/kit/codes.h"

// What happens if a definition already exists.
enum : uint32_t {
  FLTDEF_DEFAULT = 0,  // The writer decides. The infobase writer keeps the existing definition.
  FLTDEF_REPLACE = 1,
  FLTDEF_APPEND = 2,  // only for infobase information, such as the author
  FLTDEF_KEEP = 3,
};

enum : uint32_t { FLTHEADING_ANNOUNCE, FLTHEADING_BEGIN, FLTHEADING_END };
enum : uint32_t { FLTNEXT_NONE, FLTNEXT_LEVEL, FLTNEXT_PARA_STYLE };
enum : uint32_t { FLTWAYPOST_INFOBASE = 10 };

enum : uint32_t {
  FLTTABLE_COLUMNS = 0xFF,  // bits that contain the number of columns in the first row, minus 1
  // The first row and the first cell of each row begin automatically, without a code of their own.
  FLTTABLE_AUTOMATIC = 0x1000,
  // TF_BEGIN_ROW and TF_BEGIN_CELL mark all rows and cells. TF_ROWBRK and TF_COLBRK are ignored.
  FLTTABLE_NO_BREAKS = 0x2000,
  // The formats of the table and its cells are sent with TF_BEGIN_TABLE and TF_BEGIN_CELL, not with later
  // codes.
  FLTTABLE_EARLY_FORMATS = 0x4000,
};
enum : uint32_t { FLTCELL_HEADER_ROW = 1, FLTCELL_HEADER_COLUMN = 2 };

struct FLTJUMPLINK {
  uint32_t size = sizeof(FLTJUMPLINK);
  const char* style = nullptr;
  const char* destination = nullptr;
  // If the destination is in another infobase: the ID of that infobase, and its path or title. Either may be
  // null.
  const tagTAVID* infobaseId = nullptr;
  const char* locator = nullptr;
};

struct FLTOBJECTLINK {
  uint32_t size = sizeof(FLTOBJECTLINK);
  const char* style = nullptr;
  const char* object = nullptr;
  const char* className = nullptr;
  uint32_t fitsWindow = 0;
  const tagTAVID* infobaseId = nullptr;
  const char* locator = nullptr;
};

struct FLTPOPUPLINK {
  uint32_t size = sizeof(FLTPOPUPLINK);
  const char* style = nullptr;
  const char* title = nullptr;
  uint32_t width = 0, height = 0;
  const char* field = nullptr;
};

struct FLTPROGRAMLINK {
  uint32_t size = sizeof(FLTPROGRAMLINK);
  const char* style = nullptr;
  const char* command = nullptr;
};

struct FLTQUERYLINK {
  uint32_t size = sizeof(FLTQUERYLINK);
  const char* style = nullptr;
  const char* query = nullptr;
  uint32_t showsOnlyHits = 0;
  const tagTAVID* infobaseId = nullptr;
  const char* locator = nullptr;
};

struct FLTQUERYNOTE {
  uint32_t size = sizeof(FLTQUERYNOTE);
  const char* title = nullptr;
  uint32_t width = 0, height = 0;
  const char* query = nullptr;
};

struct FLTNOTE {
  uint32_t size = sizeof(FLTNOTE);
  const char* title = nullptr;  // for a named popup, its name
  uint32_t width = 0, height = 0;
  const char* field = nullptr;
};

// Short form of a style or field definition. Senders may pass this struct instead of tagFLTCHARPARADEF or
// tagFLTFIELDDEF. Therefore, receivers must use Code::StyleDefinition and Code::FieldDefinition, which
// support both forms.
struct tagFLTCHARDEF {
  uint32_t size = sizeof(tagFLTCHARDEF);
  uint32_t mode = FLTDEF_DEFAULT;
  const tagTAVID* id = nullptr;
  const tagTAVCHARA* charFormat = nullptr;
};

// In the definition of a level, `charFormat` and `paraFormat` don't have to specify all properties.
// Properties whose bit in `mask` isn't set get default values. If you set all bits, also set the two colors,
// for example to TAVCOLOR_SPECIAL. Otherwise, both are 0, and headings are black on black.
struct tagFLTCHARPARADEF {
  uint32_t size = sizeof(tagFLTCHARPARADEF);
  uint32_t mode = FLTDEF_DEFAULT;
  const tagTAVID* id = nullptr;
  const tagTAVCHARA* charFormat = nullptr;
  const tagTAVPARA* paraFormat = nullptr;
  uint32_t nextKind = FLTNEXT_NONE;
  const char* nextName = nullptr;
};

struct tagFLTFIELDDEF {
  uint32_t size = sizeof(tagFLTFIELDDEF);
  uint32_t mode = FLTDEF_DEFAULT;
  const tagTAVID* id = nullptr;
  const tagTAVCHARA* charFormat = nullptr;
  uint32_t type = 0;
  uint32_t indexOptions = 0;
  const char* picture = nullptr;
};

struct FLTOBJECTNAME {
  uint32_t size = sizeof(FLTOBJECTNAME);
  const char* className = nullptr;
  const char* name = nullptr;
};

struct FLTOBJECTPROPERTY {
  const char* name = nullptr;
  const void* data = nullptr;
  uint32_t length = 0;
  const FLTOBJECTPROPERTY* next = nullptr;
};

enum : uint32_t {
  // The object is linked, not embedded. `file` is the linked file itself. For OLE objects, `file` contains
  // the object's data instead, which includes the link.
  FLTOBJECT_LINKED = 0x1,
  FLTOBJECT_ICONIC = 0x4,
  // The object's handler isn't installed, so `file` contains the object's stored bytes in OLE 1 format.
  FLTOBJECT_NO_HANDLER = 0x100,
  FLTOBJECT_TEMPORARY = 0x200,  // `file` is deleted after the definition has been sent.
  // `file` contains no picture, only new links for an existing hypergraphic (a picture with links).
  FLTOBJECT_LINKS_ONLY = 0x2000,
  FLTOBJECT_WANTS_SIZE = 0x10000,  // The writer needs `width` and `height`.
  // The object comes from an infobase. The writer keeps it even if it can't be displayed.
  FLTOBJECT_STORED = 0x20000,
  // The object may come from an infobase. The writer keeps it even if it has too many pixels to be displayed,
  // but logs a warning.
  FLTOBJECT_KEEP_LARGE = 0x40000,
};

// A value for FLTOBJECTDEF::format. The object handler chooses a format that word processors can display:
// JPEG, PNG, WMF or EMF.
constexpr char kFormatForDocuments[] = "DOCUMENT";

// Before a reader defines an object, it sends a code such as TF_OK_OLE_OBJECT to ask whether the writer can
// store the object. In reply, a writer may set `file`, `format` and FLTOBJECT_WANTS_SIZE. The strings that it
// sets must remain valid until it has received the definition.
struct FLTOBJECTDEF {
  uint32_t size = sizeof(FLTOBJECTDEF);
  uint32_t mode = FLTDEF_DEFAULT;
  const tagTAVID* id = nullptr;
  uint32_t flags = 0;
  const char* file = nullptr;
  const char* originalFile = nullptr;
  const char* type = nullptr;  // "OLE", or a file extension
  // name of the object's handler, such as "Picture", or the type of a data object
  const char* handler = nullptr;
  // file format for the object handler, such as "WMF", which is passed to the handler unchanged; or
  // kFormatForDocuments
  const char* format = nullptr;
  uint32_t width = 0, height = 0;
  uint16_t version = 0;  // OLE version: major << 8 | minor
  const FLTOBJECTPROPERTY* properties = nullptr;
};

struct FLTPROPERTYDEF {
  uint32_t size = sizeof(FLTPROPERTYDEF);
  uint32_t mode = FLTDEF_DEFAULT;
  const tagTAVID* item = nullptr;
  uint32_t itemKind = 0;
  const void* data = nullptr;
  uint32_t length = 0;
};

enum : uint32_t { FLTHITLIST_FIELD = 3 };
struct FLTHITLISTCOLUMN {
  uint32_t size = sizeof(FLTHITLISTCOLUMN);
  uint32_t width = 0;
  uint32_t kind = 0;
  const char* field = nullptr;
};

struct FLTRECONCILEOPTION {
  uint32_t kind = 0;
  uint32_t value = 0;
};

namespace flt {

// The following structs pack several values into the number argument of a code.

struct CellAttributes {
  uint8_t flags = 0;  // FLTCELL_*
  uint8_t extraRows = 0, extraColumns = 0;

  constexpr uint32_t Pack() const { return flags | extraRows << 16 | uint32_t{extraColumns} << 24; }
  static constexpr CellAttributes Unpack(uintptr_t packed) {
    return {uint8_t(packed), uint8_t(packed >> 16), uint8_t(packed >> 24)};
  }
};

struct HitListSettings {
  uint16_t count = 0, mode = 0;

  constexpr uint32_t Pack() const { return count | uint32_t{mode} << 16; }
  static constexpr HitListSettings Unpack(uintptr_t packed) {
    return {uint16_t(packed), uint16_t(packed >> 16)};
  }
};

struct FontAttributes {
  uint16_t points = 0;
  uint8_t charSet = 0, mode = 0, family = 0;

  constexpr uint32_t Pack() const {
    return points | charSet << 16 | (mode & 3) << 24 | uint32_t{family} << 26;
  }
  static constexpr FontAttributes Unpack(uintptr_t packed) {
    return {uint16_t(packed), uint8_t(packed >> 16), uint8_t(packed >> 24 & 3), uint8_t(packed >> 26 & 63)};
  }
};

struct WallpaperSettings {
  uint8_t mode = 0;
  char pane = 0;  // last letter of the wallpaper's property name, such as 'H' in "WPH" for the hit list; 0
                  // means 'D', the document
  uint16_t value = 0;

  constexpr uint32_t Pack() const { return mode | uint8_t(pane) << 8 | uint32_t{value} << 16; }
  static constexpr WallpaperSettings Unpack(uintptr_t packed) {
    return {uint8_t(packed), char(packed >> 8), uint16_t(packed >> 16)};
  }
};

// The number argument of a code. Integers, enums and pointers are converted automatically.
struct CodeArgument {
  CodeArgument() = default;
  CodeArgument(std::nullptr_t) {}
  template <typename T>
  requires std::integral<T> || std::is_enum_v<T> CodeArgument(T number)
      : value(static_cast<uintptr_t>(number)) {}
  template <typename T>
  CodeArgument(T* pointer) : value(reinterpret_cast<uintptr_t>(pointer)) {}

  uintptr_t value = 0;
};

// Converts null to an empty string.
constexpr std::string_view ToStringView(const char* text) {
  return text ? text : "";
}

// A code with its two arguments, as a filter receives it.
struct Code {
  TFCODE code = TF_NONE;
  const void* data = nullptr;
  uintptr_t number = 0;

  template <typename T>
  const T* DataAs() const {
    return static_cast<const T*>(data);
  }
  template <typename T>
  T* NumberAs() const {
    return reinterpret_cast<T*>(number);
  }

  // These functions return the data and number arguments as strings. Null becomes an empty string.
  std::string_view Name() const { return ToStringView(DataAs<char>()); }
  std::string_view SecondName() const { return ToStringView(NumberAs<const char>()); }
  // Returns the text that a TF_TEXT or TF_COMMENT code contains.
  std::string_view Text() const { return data && number ? std::string_view(DataAs<char>(), number) : Name(); }
  // These functions return the style or field definition that the number argument points to. If the argument
  // is null or points to the short form (tagFLTCHARDEF), the missing members get default values.
  tagFLTCHARPARADEF StyleDefinition() const;
  tagFLTFIELDDEF FieldDefinition() const;

  // Returns TFERR_NEEDS_NUMBER or TFERR_NEEDS_DATA if an argument that this code requires is missing.
  // Otherwise, returns 0.
  int32_t CheckArguments() const;
};

// Receiver of codes: a callback and its context.
struct CodeSink {
  TFCODEPROC procedure = nullptr;  // If null, all codes are rejected with TFERR_NOT_HANDLED.
  void* context = nullptr;

  int32_t operator()(TFCODE code, const void* data = nullptr, CodeArgument number = {}) const {
    return procedure ? procedure(context, code, data, number.value) : TFERR_NOT_HANDLED;
  }
  int32_t operator()(const Code& code) const { return (*this)(code.code, code.data, code.number); }
  // Sends a TF_TEXT code, unless the text is empty.
  int32_t Text(std::string_view text) const {
    return text.empty() ? 0 : (*this)(TF_TEXT, text.data(), text.size());
  }
};

// The default style for one type of link. If an infobase doesn't have this style yet, the infobase writer
// creates it. Links with this style are underlined and have the color `color`.
struct DefaultLinkStyle {
  TFCODE code;
  uint32_t nameId;  // string ID of the style's name
  uint32_t color;
};
// Returns the default style for the type of link that this code begins. Returns null for TFX_CUSTOM_LINK and
// for codes that don't begin a link.
const DefaultLinkStyle* FindDefaultLinkStyle(TFCODE code);
// Returns the name of the style that a link code specifies. An empty name means the default style.
std::string_view GetLinkStyleName(const Code& link);

}  // namespace flt
