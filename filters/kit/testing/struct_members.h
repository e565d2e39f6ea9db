// Lists the names of all members of the structs that codes use, so that structs can be converted to text and
// back. A visitor `v` has two functions:
//
//   v(name, member)                    for a member that is left out if it is zero
//   v.Masked(mask, bit, name, member)  for a member that is present if its bit in the mask is set
//
// Members can be numbers, strings, IDs, structs, pointers to structs, and the three wrappers below.
#pragma once

#include "filters/kit/blocks.h"

namespace flt::members {

// A number that is printed in hexadecimal from 10 up. Like the other wrappers, it refers to the
// fields of the struct, so the parser can fill them through a temporary object.
struct Hex {
  uint32_t& value;
};
// Joins a pointer and its length into one quoted text that can contain zero bytes. The parser
// points `data` at the parsed text and sets `length` to its size.
struct Bytes {
  const void*& data;
  uint32_t& length;
};
// An array with its count. `most` is the capacity: the parser drops items beyond it, and the
// printer doesn't read past it even if `count` is larger.
template <typename T>
struct List {
  T* items;
  uint32_t& count;
  uint32_t most;
};

// The name of the field becomes the name in the text, so renaming a field changes the format. Both
// macros expect parameters called `v` and `b`.
#define PLAIN(name) v(#name, b.name)
#define MASKED(bit, name) v.Masked(b.mask, bit, #name, b.name)

// The order of the calls is the order in the printed text. The parser looks members up by name and
// accepts them in any order.
void Visit(auto& v, tagTAVBORDER& b) {
  PLAIN(space), PLAIN(width), v("color", Hex{b.color});
}
void Visit(auto& v, tagTAVSHADE& b) {
  PLAIN(pattern), v("color", Hex{b.color});
}
void Visit(auto& v, tagTAVTAB& b) {
  PLAIN(position), PLAIN(kind);
}

// All members depend on the mask, so a struct whose mask is 0 is printed as {} whatever its fields
// contain.
void Visit(auto& v, tagTAVCHARA& b) {
  MASKED(TAVCHAR_BOLD, bold), MASKED(TAVCHAR_ITALIC, italic), MASKED(TAVCHAR_UNDERLINE, underline);
  MASKED(TAVCHAR_STRIKEOUT, strikeout), MASKED(TAVCHAR_HIDDEN, hidden);
  // The name in the text differs from that of the field, so the macro can't be used here or for
  // similar members below.
  v.Masked(b.mask, TAVCHAR_ATTRIBUTE6, "expanded", b.attribute6);
  MASKED(TAVCHAR_OUTLINE, outline), MASKED(TAVCHAR_SHADOW, shadow);
  v.Masked(b.mask, TAVCHAR_FONT, "font", b.fontName);
  // These two depend on the bit of the font, which must be visited first because the parser sets
  // the bit when it finds the font. {font='A' family=2} is accepted, but {family=2} throws,
  // because nothing takes the value.
  if (b.mask & TAVCHAR_FONT) v("family", b.fontFamily), PLAIN(charSet);
  v.Masked(b.mask, TAVCHAR_SIZE, "size", b.fontSize);
  v.Masked(b.mask, TAVCHAR_TEXTCOLOR, "color", Hex{b.textColor});
  v.Masked(b.mask, TAVCHAR_BACKCOLOR, "backColor", Hex{b.backColor});
  MASKED(TAVCHAR_OFFSET, offset);
}

// Borders and the shade are structs. If the bit is set, an empty one is printed as leftBorder={},
// which differs from a border that isn't given.
void Visit(auto& v, tagTAVPARA& b) {
  MASKED(TAVPARA_ALIGNMENT, alignment), MASKED(TAVPARA_LINEHEIGHT, lineHeight);
  MASKED(TAVPARA_LINESPACING, lineSpacing), MASKED(TAVPARA_WIDTH, width);
  MASKED(TAVPARA_SPACEBEFORE, spaceBefore), MASKED(TAVPARA_SPACEAFTER, spaceAfter);
  MASKED(TAVPARA_LEFTINDENT, leftIndent), MASKED(TAVPARA_RIGHTINDENT, rightIndent);
  MASKED(TAVPARA_FIRSTINDENT, firstIndent);
  // tabs=[] is valid: it sets the bit and a count of 0.
  v.Masked(b.mask, TAVPARA_TABS, "tabs", List<tagTAVTAB>{b.tabs, b.tabCount, TAVPARA_MAX_TABS});
  MASKED(TAVPARA_LEFTBORDER, leftBorder), MASKED(TAVPARA_TOPBORDER, topBorder);
  MASKED(TAVPARA_RIGHTBORDER, rightBorder), MASKED(TAVPARA_BOTTOMBORDER, bottomBorder);
  MASKED(TAVPARA_SHADE, shade);
  v.Masked(b.mask, TAVPARA_FLAG1, "keepTogether", b.flag1);
  v.Masked(b.mask, TAVPARA_FLAG2, "keepWithNext", b.flag2);
}

void Visit(auto& v, tagTAVTABLE& b) {
  // The list also reads and sets `columnCount`, so the count doesn't appear in the text.
  v.Masked(b.mask, TAVTABLE_COLUMNS, "columns",
           List<int32_t>{b.columnWidths, b.columnCount, TAVTABLE_MAX_COLUMNS});
  MASKED(TAVTABLE_ALIGNMENT, alignment), MASKED(TAVTABLE_GAP, gap), MASKED(TAVTABLE_PADDING, padding);
  MASKED(TAVTABLE_SPACEBEFORE, spaceBefore), MASKED(TAVTABLE_SPACEAFTER, spaceAfter);
  MASKED(TAVTABLE_LEFTINDENT, leftIndent), MASKED(TAVTABLE_RIGHTINDENT, rightIndent);
  MASKED(TAVTABLE_LEFTBORDER, leftBorder), MASKED(TAVTABLE_TOPBORDER, topBorder);
  MASKED(TAVTABLE_RIGHTBORDER, rightBorder), MASKED(TAVTABLE_BOTTOMBORDER, bottomBorder);
  MASKED(TAVTABLE_ROWBORDER, rowBorder), MASKED(TAVTABLE_COLUMNBORDER, columnBorder);
  MASKED(TAVTABLE_SHADE, shade);
}

// Here flag1 and flag2 appear under the names of their fields, unlike in paragraphs.
void Visit(auto& v, tagTAVCELL& b) {
  MASKED(TAVCELL_HEIGHT, height), MASKED(TAVCELL_ALIGNMENT, alignment);
  MASKED(TAVCELL_LEFTBORDER, leftBorder), MASKED(TAVCELL_TOPBORDER, topBorder);
  MASKED(TAVCELL_RIGHTBORDER, rightBorder), MASKED(TAVCELL_BOTTOMBORDER, bottomBorder);
  MASKED(TAVCELL_SHADE, shade), MASKED(TAVCELL_FLAG1, flag1), MASKED(TAVCELL_FLAG2, flag2);
}

// Without a mask, zeros and empty borders are left out of the text. The parser starts from an
// empty struct, so they are zero again when read back.
void Visit(auto& v, tagTAVXPICTURE& b) {
  PLAIN(width), PLAIN(height), PLAIN(leftBorder), PLAIN(topBorder), PLAIN(rightBorder), PLAIN(bottomBorder);
  PLAIN(shade);
}
void Visit(auto& v, tagTAVLINKA& b) {
  // The two lengths follow from the quoted bytes: data='abc' sets `dataLength` to 3. An empty
  // block is left out even if its pointer isn't null.
  v("type", b.typeName), v("data", Bytes{b.data, b.dataLength}),
      v("content", Bytes{b.content, b.contentLength});
}

void Visit(auto& v, FLTJUMPLINK& b) {
  PLAIN(style), PLAIN(destination), PLAIN(infobaseId), PLAIN(locator);
}
void Visit(auto& v, FLTOBJECTLINK& b) {
  PLAIN(style), PLAIN(object), PLAIN(className), PLAIN(fitsWindow), PLAIN(infobaseId), PLAIN(locator);
}
void Visit(auto& v, FLTPOPUPLINK& b) {
  PLAIN(style), PLAIN(title), PLAIN(width), PLAIN(height), PLAIN(field);
}
void Visit(auto& v, FLTPROGRAMLINK& b) {
  PLAIN(style), PLAIN(command);
}
void Visit(auto& v, FLTQUERYLINK& b) {
  PLAIN(style), PLAIN(query), PLAIN(showsOnlyHits), PLAIN(infobaseId), PLAIN(locator);
}
void Visit(auto& v, FLTQUERYNOTE& b) {
  PLAIN(title), PLAIN(width), PLAIN(height), PLAIN(query);
}
void Visit(auto& v, FLTNOTE& b) {
  PLAIN(title), PLAIN(width), PLAIN(height), PLAIN(field);
}

void Visit(auto& v, tagFLTCHARDEF& b) {
  PLAIN(mode), PLAIN(id), v("char", b.charFormat);
}
void Visit(auto& v, tagFLTCHARPARADEF& b) {
  PLAIN(mode), PLAIN(id), v("char", b.charFormat), v("para", b.paraFormat), PLAIN(nextKind), PLAIN(nextName);
}
void Visit(auto& v, tagFLTFIELDDEF& b) {
  PLAIN(mode), PLAIN(id), v("char", b.charFormat), PLAIN(type), PLAIN(indexOptions), PLAIN(picture);
}

void Visit(auto& v, FLTOBJECTNAME& b) {
  PLAIN(className), PLAIN(name);
}
void Visit(auto& v, FLTOBJECTPROPERTY& b) {
  PLAIN(name), v("data", Bytes{b.data, b.length}), PLAIN(next);
}
void Visit(auto& v, FLTOBJECTDEF& b) {
  PLAIN(mode), PLAIN(id), v("flags", Hex{b.flags}), PLAIN(file), PLAIN(originalFile), PLAIN(type);
  PLAIN(handler), PLAIN(format), PLAIN(width), PLAIN(height), PLAIN(version), PLAIN(properties);
}
void Visit(auto& v, FLTPROPERTYDEF& b) {
  PLAIN(mode), PLAIN(item), PLAIN(itemKind), v("data", Bytes{b.data, b.length});
}
// Columns are passed as an array, so `WithTypeOf` doesn't know them. The parser and the printer go
// through the array themselves.
void Visit(auto& v, FLTHITLISTCOLUMN& b) {
  PLAIN(width), PLAIN(kind), PLAIN(field);
}
void Visit(auto& v, FLTRECONCILEOPTION& b) {
  PLAIN(kind), PLAIN(value);
}

#undef PLAIN
#undef MASKED

// Calls `use` with a null pointer that has the type of the argument. Returns false if arguments of this kind
// aren't pointers to a single object.
bool WithTypeOf(ArgumentKind kind, auto use) {
  // T comes from the type of the null pointer. `use` is compiled for each type listed below, so it
  // must accept all of them.
  const auto with = [&]<typename T>(const T* type) {
    use(type);
    return true;
  };
#define KIND(name, Type)   \
  case ArgumentKind::name: \
    return with(static_cast<const Type*>(nullptr))
  // A new kind of struct needs a line here and a `Visit` function. Without the line, the parser
  // would treat the argument as a number, and the printer would write - for it.
  switch (kind) {
    // Gives `const char*`, which the parser and the printer treat as a string and not as a pointer
    // to a struct.
    KIND(kName, char);
    KIND(kId, tagTAVID);
    KIND(kChar, tagTAVCHARA);
    KIND(kPara, tagTAVPARA);
    KIND(kTable, tagTAVTABLE);
    KIND(kCell, tagTAVCELL);
    KIND(kPlacement, tagTAVXPICTURE);
    KIND(kLink, tagTAVLINKA);
    KIND(kJumpLink, FLTJUMPLINK);
    KIND(kObjectLink, FLTOBJECTLINK);
    KIND(kPopupLink, FLTPOPUPLINK);
    KIND(kProgramLink, FLTPROGRAMLINK);
    KIND(kQueryLink, FLTQUERYLINK);
    KIND(kQueryNote, FLTQUERYNOTE);
    KIND(kNote, FLTNOTE);
    KIND(kCharStyle, tagFLTCHARDEF);
    // The printer handles styles and fields before it gets here, so these two lines serve the
    // parser.
    KIND(kStyle, tagFLTCHARPARADEF);
    KIND(kField, tagFLTFIELDDEF);
    KIND(kObject, FLTOBJECTDEF);
    KIND(kObjectName, FLTOBJECTNAME);
    KIND(kProperty, FLTPROPERTYDEF);
    KIND(kReconcile, FLTRECONCILEOPTION);
    // Numbers, flags, codes, counted texts and columns end here, and the callers convert them on
    // their own.
    default:
      return false;
  }
#undef KIND
}

// Returns the name of a code without "TF_" or "TFX_". If the code has no name, returns its number.
inline std::string ShortName(TFCODE code) {
  const std::string name = GetCodeInfo(code).name;
  // Cuts after the first underscore, so TF_RECORD_NEW gives RECORD_NEW. A name without an
  // underscore stays whole, because npos + 1 is 0.
  return name.empty() ? std::to_string(code) : name.substr(name.find('_') + 1);
}

}  // namespace flt::members
