/*
 * Reads the two raw arguments of a code for its receiver. A style or field definition is returned
 * as a full copy of the long form whichever form the sender used, because the `size` member tells
 * the two apart. For links, the code decides which struct the data argument is read as, and the
 * table of default styles also tells which other codes begin a link with a style name.
 */
#include "filters/kit/blocks.h"

#include "filters/kit/strings.enu.h"

namespace flt {
namespace {

// Red is in the lowest byte, as in a Windows COLORREF, so 0x000080 is maroon and 0x800000 is navy.
constexpr uint32_t kGreen = 0x008000, kNavy = 0x800000, kOlive = 0x008080, kMaroon = 0x000080,
                   kPurple = 0x800080, kGrey = 0x808080;

constexpr DefaultLinkStyle kLinkStyles[] = {
    {TF_JUMP_LINK, msg::kJumpLink, kGreen},          {TF_QUERY_LINK, msg::kQueryLink, kPurple},
    {TF_OBJECT_LINK, msg::kObjectLink, kNavy},       {TF_PROGRAM_LINK, msg::kProgramLink, kMaroon},
    {TF_POPUP_LINK, msg::kPopupLink, kOlive},        {TF_DATA_LINK, msg::kDataLink, kMaroon},
    {TF_SCRIPT_LINK, msg::kScriptLink, kMaroon},     {TFX_TAVLINK, msg::kCustomLink, kGrey},
    {TF_NAMED_POPUP_LINK, msg::kNamedPopup, kOlive}, {TF_ENDNOTE_LINK, msg::kEndNote, kOlive},
    {TF_COMMAND_LINK, msg::kCommandLink, kMaroon},   {TF_WWW_URL_LINK, msg::kWebLink, kMaroon},
};

// Returns the definition that the number argument of `code` points to. If this is the short form
// (tagFLTCHARDEF), the members that it doesn't have are copied from `widened`. If the argument is null,
// returns `widened`.
template <typename Long>
Long Widen(const Code& code, Long widened) {
  // Both forms begin with the same four members, so `size` can be read before the real form is
  // known.
  const auto* given = code.NumberAs<const tagFLTCHARDEF>();
  if (!given) return widened;
  // A struct larger than `Long` is cut to the members known here. One that is smaller counts as
  // the short form, even if it has some additional members.
  if (given->size >= sizeof(Long)) return *code.NumberAs<const Long>();
  widened.mode = given->mode;
  widened.id = given->id;
  widened.charFormat = given->charFormat;
  return widened;
}

template <typename Link>
std::string_view GetStyle(const Code& link) {
  return link.data ? ToStringView(link.DataAs<Link>()->style) : "";
}

}  // namespace

tagFLTCHARPARADEF Code::StyleDefinition() const {
  return Widen(*this, tagFLTCHARPARADEF{});
}

tagFLTFIELDDEF Code::FieldDefinition() const {
  constexpr uint32_t kTextField = 1, kSearchedWithText = 5;
  // These defaults apply to null and to the short form. A long form whose `type` is 0 keeps the 0.
  return Widen(*this, tagFLTFIELDDEF{.type = kTextField, .indexOptions = kSearchedWithText});
}

int32_t Code::CheckArguments() const {
  const uint32_t classes = GetCodeInfo(code).classes;
  // A number argument of 0 counts as missing. If both arguments are missing, the number is
  // reported.
  if (classes & TFCLASS_NEEDS_NUMBER && !number) return TFERR_NEEDS_NUMBER;
  return classes & TFCLASS_NEEDS_DATA && !data ? TFERR_NEEDS_DATA : TFERR_OK;
}

const DefaultLinkStyle* FindDefaultLinkStyle(TFCODE code) {
  for (const DefaultLinkStyle& style : kLinkStyles) {
    if (style.code == code) return &style;
  }
  return nullptr;
}

std::string_view GetLinkStyleName(const Code& link) {
  switch (link.code) {
    case TF_JUMP_LINK:
      return GetStyle<FLTJUMPLINK>(link);
    case TF_OBJECT_LINK:
      return GetStyle<FLTOBJECTLINK>(link);
    case TF_POPUP_LINK:
      return GetStyle<FLTPOPUPLINK>(link);
    case TF_PROGRAM_LINK:
      return GetStyle<FLTPROGRAMLINK>(link);
    case TF_QUERY_LINK:
      return GetStyle<FLTQUERYLINK>(link);
    default:
      // These links pass the style's name itself as the number argument. The table lookup comes
      // first because the number of another code may not be a pointer to text.
      return FindDefaultLinkStyle(link.code) ? link.SecondName() : "";
  }
}

}  // namespace flt
