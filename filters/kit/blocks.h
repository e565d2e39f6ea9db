// What the words of a code point to. A new block is all zero but for its size:
//
//   const FLTJUMPLINK link{.destination = "Index"};
//   SendCode(TF_JUMP_LINK, &link);
//
// Any pointer may be null. A null or empty style means the default style of the link's type, a null ID lets
// the infobase choose. Lengths are twips.
#pragma once

#include <concepts>
#include <cstdint>
#include <string>
#include <string_view>

#include "common/txr.h"
#include "filters/kit/codes.h"

// What becomes of a definition that exists already.
enum : uint32_t {
  FLTDEF_DEFAULT = 0,  // the writer decides; the infobase writer keeps it
  FLTDEF_REPLACE = 1,
  FLTDEF_APPEND = 2,  // information only
  FLTDEF_KEEP = 3,
};

enum : uint32_t { FLTHEADING_ANNOUNCE, FLTHEADING_BEGIN, FLTHEADING_END };
enum : uint32_t { FLTNEXT_NONE, FLTNEXT_LEVEL, FLTNEXT_PARA_STYLE };
enum : uint32_t { FLTWAYPOST_INFOBASE = 10 };

enum : uint32_t {
  FLTTABLE_COLUMNS = 0xFF,      // those of the first row, less one
  FLTTABLE_AUTOMATIC = 0x1000,  // rows and cells begin by themselves
  FLTTABLE_NO_BREAKS = 0x2000,  // TF_BEGIN_ROW and TF_BEGIN_CELL frame them, not TF_ROWBRK and TF_COLBRK
  FLTTABLE_EARLY_FORMATS = 0x4000,
};
enum : uint32_t { FLTCELL_HEADER_ROW = 1, FLTCELL_HEADER_COLUMN = 2 };

struct FLTJUMPLINK {
  uint32_t size = sizeof(FLTJUMPLINK);
  const char* style = nullptr;
  const char* destination = nullptr;
  const tagTAVID* infobaseId = nullptr;  // these two: of another infobase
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
  const char* title = nullptr;  // of a named popup: its name
  uint32_t width = 0, height = 0;
  const char* field = nullptr;
};

// The short definition. It may stand where one of the two long ones is expected: read those through `Code`.
struct tagFLTCHARDEF {
  uint32_t size = sizeof(tagFLTCHARDEF);
  uint32_t mode = FLTDEF_DEFAULT;
  const tagTAVID* id = nullptr;
  const tagTAVCHARA* charFormat = nullptr;
};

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
  FLTOBJECT_LINKED = 0x1,  // `file` is the object's own linked file
  FLTOBJECT_ICONIC = 0x4,
  FLTOBJECT_NO_HANDLER = 0x100,    // an OLE 1 object
  FLTOBJECT_TEMPORARY = 0x200,     // `file` goes after the definition
  FLTOBJECT_LINKS_ONLY = 0x2000,   // `file` holds new links for a hypergraphic
  FLTOBJECT_WANTS_SIZE = 0x10000,  // the writer asks for width and height
};

// While it answers a question (TF_OK_*), a writer may set `file`, `format` and FLTOBJECT_WANTS_SIZE; its
// texts must last until the definition has come.
struct FLTOBJECTDEF {
  uint32_t size = sizeof(FLTOBJECTDEF);
  uint32_t mode = FLTDEF_DEFAULT;
  const tagTAVID* id = nullptr;
  uint32_t flags = 0;
  const char* file = nullptr;
  const char* originalFile = nullptr;
  const char* type = nullptr;     // "OLE", or an extension
  const char* handler = nullptr;  // of a data object: its type
  const char* format = nullptr;   // handed to the handler as it is
  uint32_t width = 0, height = 0;
  uint16_t version = 0;  // of OLE: major << 8 | minor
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

// The numbers that hold several values.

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
  char pane = 0;  // the last letter of the property; 0 means "D"
  uint16_t value = 0;

  constexpr uint32_t Pack() const { return mode | uint8_t(pane) << 8 | uint32_t{value} << 16; }
  static constexpr WallpaperSettings Unpack(uintptr_t packed) {
    return {uint8_t(packed), char(packed >> 8), uint16_t(packed >> 16)};
  }
};

// A code's number, from whatever it stands for.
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

// Null reads as empty.
constexpr std::string_view ToStringView(const char* text) {
  return text ? text : "";
}

// A code as it arrives.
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

  // The data and the number as texts; null reads as empty.
  std::string_view Name() const { return ToStringView(DataAs<char>()); }
  std::string_view SecondName() const { return ToStringView(NumberAs<const char>()); }
  // The bytes of TF_TEXT and TF_COMMENT.
  std::string_view Text() const { return data && number ? std::string_view(DataAs<char>(), number) : Name(); }
  // The number as a long definition, also when it is the short one or none.
  tagFLTCHARPARADEF StyleDefinition() const;
  tagFLTFIELDDEF FieldDefinition() const;

  // TFERR_NEEDS_NUMBER or TFERR_NEEDS_DATA when a word that the code's class demands is missing; else 0.
  int32_t CheckArguments() const;
};

// Where codes go.
struct CodeSink {
  TFCODEPROC procedure = nullptr;  // null: nothing is handled
  void* context = nullptr;

  int32_t operator()(TFCODE code, const void* data = nullptr, CodeArgument number = {}) const {
    return procedure ? procedure(context, code, data, number.value) : TFERR_NOT_HANDLED;
  }
  int32_t operator()(const Code& code) const { return (*this)(code.code, code.data, code.number); }
  // An empty text is not sent.
  int32_t Text(std::string_view text) const {
    return text.empty() ? 0 : (*this)(TF_TEXT, text.data(), text.size());
  }
};

// The style that a link gets when it names none. The infobase writer makes it, underlined and in this colour.
struct DefaultLinkStyle {
  TFCODE code;
  uint32_t nameId;  // the number of its string
  uint32_t color;
};
// Null for a code that begins no link.
const DefaultLinkStyle* FindDefaultLinkStyle(TFCODE code);
// The style that a link code names, wherever it keeps it; empty for the default.
std::string_view GetLinkStyleName(const Code& link);

}  // namespace flt
