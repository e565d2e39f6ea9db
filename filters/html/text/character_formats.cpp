/*
 * Translates tags into the character format of the text that follows and passes it to the text
 * writer. Simple elements merge a few attributes into `current_`, while fonts, sizes and styles
 * push an entry onto `fonts_`, which Pop removes. SPAN and DIV elements have a second stack, which
 * also remembers the symbol font around them. Set stores the format in `current_` and adds the
 * fixed-width font only to the copy for the writer. Style rules are looked up when a start tag
 * arrives, so they have to be added before it.
 */
#include "filters/html/text/character_formats.h"

#include "filters/html/syntax/character_classes.h"
#include "filters/html/syntax/page_encoding.h"
#include "filters/html/text/attribute_values.h"
#include "platform/code_page.h"
#include "platform/damaged_utf8_reader.h"

namespace html {
namespace {

using enum Element;

constexpr int32_t kDefaultSize = 12 * kTwipsPerPoint, kSmallSize = 10 * kTwipsPerPoint;
constexpr int32_t kSubscriptOffset = 60;
constexpr int32_t kLastSizeStep = 7;  // the largest font size in HTML; larger numbers are sizes in points

// Returns twips. Numbers from 1 to 7 are added to 10 points, so "3" gives 13 points, while "14"
// means 14 points. A relative size changes the stacked one: at 240 twips, "+2" gives 280, but
// "-20" would be negative, so the size stays 240.
int32_t ToFontSize(std::string_view value, bool isRelative, int32_t stacked) {
  const int64_t number = ReadNumber(value), twips = number * kTwipsPerPoint;
  if (number == 0) return kSmallSize;
  if (isRelative) return stacked + twips < 0 ? stacked : ClampMeasure(stacked + twips);
  return ClampMeasure(number > kLastSizeStep ? twips : kSmallSize + twips);
}

}  // namespace

void CharacterFormats::HandleTag(const Token& tag) {
  // Has to come first, so that spans left open in a heading pop their entries before the heading
  // pops its own.
  EndParagraphSpans(tag);
  switch (tag.element) {
    case kFont:
      return tag.IsStart() ? BeginFont(tag) : Pop();
    case kBig:
    case kSmall:
      if (!tag.IsStart()) return Pop();
      if (fonts_.empty()) return;
      return PushFontSize(
          ClampMeasure(GetStackedFontSize() + (tag.element == kBig ? kTwipsPerPoint : -kTwipsPerPoint)));
    case kBody:
      if (tag.IsStart()) return BeginBody(tag);
      if (styles_.FindTagFormat("body")) Pop();
      return;
    case kSpan:
    case kDiv:
      return HandleSpan(tag);
    default:
      break;
  }
  if (IsHeading(tag.element)) {
    if (tag.IsStart()) hasHeadingStyle_ |= ApplyStyle(FindHeadingStyle(tag));
    if (!tag.IsStart() && std::exchange(hasHeadingStyle_, false)) Pop();
    isInHeading_ = tag.IsStart();
  } else if (const flt::CFltChar attributes = GetAttributes(tag.element); attributes.mask) {
    // Simple elements aren't counted: if B elements are nested, the first end tag turns off bold.
    // The stacked values of the same attributes are then merged back, so text in a bold style
    // stays bold.
    current_.mask &= ~attributes.mask;
    flt::CFltChar below = GetStackedFormat();
    below.mask &= attributes.mask;
    Add(tag.IsStart() ? attributes : below);
  }
}

flt::CFltChar CharacterFormats::GetAttributes(Element element) const {
  flt::CFltChar format;
  if (element == kBold) format.setBold(1);
  if (element == kItalic || element == kAddress) format.setItalic(1);
  if (element == kUnderline) format.setUnderline(1);
  if (element == kStrikeOut) format.setStrikeout(1);
  if (element == kSub || element == kSup) {
    format.setOffset(element == kSub ? kSubscriptOffset : -kSubscriptOffset);
    // Uses the stack instead of `current_`, so nested superscripts don't shrink twice: at 240
    // twips, both levels get 180.
    const flt::CFltChar around = GetStackedFormat();
    // Subscripts and superscripts are smaller than the surrounding text, except in headings. The font size of
    // a heading is defined by the style of its level, so it isn't known here.
    if (!isInHeading_)
      format.setPoints((around.mask & TAVCHAR_SIZE ? around.fontSize : kDefaultSize) * 3 / 4);
  }
  if (element == kFixed || element == kFixedBlock || element == kSmallFixedBlock)
    SetFixedFontFace(fixedFont_, &format);
  if (element == kSmallFixedBlock) format.setPoints(kSmallSize);
  return format;
}

void CharacterFormats::BeginFont(const Token& tag) {
  FONT_INFO entry;
  if (const auto color = ReadColor(tag.SearchForAttr("color"))) entry.format.setFgColorRaw(*color);
  if (const auto faces = tag.SearchForAttr("face")) SetFontFace(*faces, &entry.format);
  if (const auto value = tag.SearchForAttr("size")) {
    const bool isRelative = Trim(*value).starts_with('+') || Trim(*value).starts_with('-');
    // The stacked size excludes relative ones, so "+1" within "+1" has the same base: without
    // other sizes, both give 260 twips.
    const int32_t size = ToFontSize(*value, isRelative, GetStackedFontSize());
    if (isRelative)
      entry.relativeSize = size;
    else
      entry.format.setPoints(size);
  }
  Push(entry);
}

// Applies the colors of the page. If a page sets only its text color or only its background color, the other
// one comes from the reader's settings and could be the same color. Therefore, a background color alone is
// ignored, and a text color alone becomes black if it may be too light. Black on white isn't applied at all,
// so that links keep their own color.
void CharacterFormats::BeginBody(const Token& tag) {
  flt::CFltChar colors;
  if (const auto text = ReadColor(tag.SearchForAttr("text"))) {
    const auto background = ReadColor(tag.SearchForAttr("bgcolor"));
    const bool isBlackOnWhite = *text == kBlack && background.value_or(kWhite) == kWhite;
    if (!isBlackOnWhite) colors.setFgColorRaw(background ? *text : EnsureContrast(*text));
    if (background && !isBlackOnWhite) colors.setBgColorRaw(*background);
  }
  if (const flt::CFltChar* found = styles_.FindTagFormat("body")) {
    flt::CFltChar style = *found;
    const bool isBlackOnWhite = (!(style.mask & TAVCHAR_TEXTCOLOR) || style.textColor == kBlack) &&
                                (!(style.mask & TAVCHAR_BACKCOLOR) || style.backColor == kWhite);
    // A missing color counts as black or white here, so a white background alone is dropped too.
    // The fonts and sizes of the rule still apply.
    if (isBlackOnWhite) style.mask &= ~(TAVCHAR_TEXTCOLOR | TAVCHAR_BACKCOLOR);
    style.Merge(colors);
    ApplyStyle(&style);
  } else if (colors.mask) {
    Push({colors});
  }
}

const flt::CFltChar* CharacterFormats::FindHeadingStyle(const Token& tag) const {
  // A class attribute rules out the plain tag format: if no rule matches the class, the heading
  // gets no style.
  if (!tag.HasAttr("class")) return styles_.FindTagFormat(tag.name);
  const auto name = tag.SearchForAttr("class");
  return name ? styles_.FindClassFormat(tag.name, *name) : nullptr;
}

void CharacterFormats::HandleSpan(const Token& tag) {
  if (tag.IsStart()) {
    // `symbols_` has to be saved here, because ReadInlineStyle can replace it even if the format
    // that it returns is empty.
    Span& span = spans_.emplace_back(Span{.outerSymbols = symbols_});
    const flt::CFltChar outside = current_;
    const auto name = tag.SearchForAttr("class");
    span.hasStyle = name && ApplyStyle(styles_.FindClassFormat("", *name));
    const flt::CFltChar own = ReadInlineStyle(tag.SearchForAttr("style").value_or(""));
    if (!own.mask) return;
    span.outside = outside;
    Add(own);
  } else if (!spans_.empty()) {
    EndSpan();
  }
}

void CharacterFormats::EndSpan() {
  const Span span = spans_.back();
  spans_.pop_back();
  symbols_ = span.outerSymbols;
  if (span.hasStyle) Pop();
  // Has to follow Pop, which would overwrite this format with the stacked one. The saved format
  // also contains the attributes of simple elements, which aren't on the stack.
  if (span.outside) Set(*span.outside);
}

// If end tags are missing in a paragraph, its styles end with it, as in a browser.
void CharacterFormats::EndParagraphSpans(const Token& tag) {
  const bool isParagraph = tag.element == kParagraph || IsHeading(tag.element);
  if (!isParagraph && tag.element != kDiv) return;
  while (isParagraph && paragraphSpans_ && spans_.size() > *paragraphSpans_) EndSpan();
  // If one span is open before a paragraph and two more are opened in it, the size grows from 1 to
  // 3, and the next paragraph tag ends two. A DIV tag only clears the count, so open spans
  // continue.
  paragraphSpans_ = isParagraph && tag.IsStart() ? std::optional(spans_.size()) : std::nullopt;
}

// Applies only the properties that change what the text means. In 10<span
// style="vertical-align:super">6</span>, the 6 is an exponent. All other properties are ignored.
flt::CFltChar CharacterFormats::ReadInlineStyle(std::string_view style) {
  flt::CFltChar format;
  const std::string position = FindDeclaration(style, "vertical-align"),
                    line = FindDeclaration(style, "text-decoration") + ' ' +
                           FindDeclaration(style, "text-decoration-line"),
                    font = FindDeclaration(style, "font");
  if (position == "super") format.Merge(GetAttributes(kSup));
  if (position == "sub") format.Merge(GetAttributes(kSub));
  if (line.find("line-through") != line.npos) format.Merge(GetAttributes(kStrikeOut));
  std::string faces = FindDeclaration(style, "font-family");
  // In "italic 7pt 'Times New Roman'", the names of the fonts follow the size.
  if (faces.empty() && !font.empty())
    faces = font.substr(std::min(font.find(' ', font.find_first_of("0123456789")), font.size() - 1));
  std::string_view names = faces;
  // Only the first font name counts. If the style names no font, the converter of the surrounding
  // element stays in use.
  if (!faces.empty()) symbols_ = platform::FindSymbolConverter(Trim(TakeUntil(names, ","), " \t\"'"));
  return format;
}

std::string CharacterFormats::ConvertSymbols(std::string_view text) const {
  constexpr char32_t kNoBreakSpace = 0xA0, kFirstSymbol = 0xF020, kLastSymbol = 0xF0FF;
  std::string converted;
  while (symbols_ && !text.empty()) {
    const char32_t code = platform::ReadDamagedUtf8Character(text);
    // Symbols are written as codes up to 255 or as U+F020 to U+F0FF. The cast keeps the low byte,
    // so "m" and U+F06D both look up 0x6D.
    const bool isSymbol = (code > ' ' && code <= UINT8_MAX && code != kNoBreakSpace) ||
                          (code >= kFirstSymbol && code <= kLastSymbol);
    const char32_t symbol = isSymbol ? symbols_(static_cast<uint8_t>(code)) : 0;
    platform::AppendUtf8(symbol ? symbol : code, &converted);
  }
  return converted;
}

// Returns whether an entry was pushed and needs a Pop. The entry includes all of `current_`, which
// turns a relative size into an ordinary one: in a styled SPAN within "+2" at 240 twips, "+1"
// gives 300.
bool CharacterFormats::ApplyStyle(const flt::CFltChar* style) {
  if (!style || fonts_.empty()) return false;
  current_.Merge(*style);
  Push({current_});
  return true;
}

void CharacterFormats::PushFontSize(int32_t size) {
  FONT_INFO entry;
  entry.format.setPoints(size);
  Push(entry);
}

void CharacterFormats::Push(const FONT_INFO& entry) {
  FONT_INFO inherited{fonts_.empty() ? flt::CFltChar() : fonts_.back().format, entry.relativeSize};
  inherited.format.Merge(entry.format);
  fonts_.push_back(inherited);
  // Has to precede Add, which sends `current_` to the writer. An entry with a relative size has no
  // other size that could override it.
  if (entry.relativeSize) current_.setPoints(*entry.relativeSize);
  Add(entry.format);
}

void CharacterFormats::Pop() {
  if (!fonts_.empty()) fonts_.pop_back();
  Set(GetStackedFormat());
}

flt::CFltChar CharacterFormats::GetStackedFormat() const {
  FONT_INFO top = fonts_.empty() ? FONT_INFO() : fonts_.back();
  if (top.relativeSize) top.format.setPoints(*top.relativeSize);
  return top.format;
}

int32_t CharacterFormats::GetStackedFontSize() const {
  return !fonts_.empty() && fonts_.back().format.mask & TAVCHAR_SIZE ? fonts_.back().format.fontSize
                                                                     : kDefaultSize;
}

void CharacterFormats::SetPreformatted(bool isPreformatted) {
  isPreformatted_ = isPreformatted;
  Set(current_);
}

void CharacterFormats::UseCharacterSet(uint8_t characterSet) {
  Set(current_);
  if (!characterSet) return;
  // Only this copy gets the character set. `current_` stays unchanged, so the next call of Set
  // ends the effect.
  flt::CFltChar shown = current_;
  if (isPreformatted_) SetFixedFontFace(fixedFont_, &shown);
  if (characterSet == flt::kRaisedCharacters || characterSet == flt::kLoweredCharacters) {
    shown.Merge(GetAttributes(characterSet == flt::kRaisedCharacters ? kSup : kSub));
  } else {
    shown.setForeignFont(characterSet);
  }
  flow_.SetCharFormat(shown);
}

void CharacterFormats::Add(const flt::CFltChar& attributes) {
  current_.Merge(attributes);
  Set(current_);
}

void CharacterFormats::Set(const flt::CFltChar& format) {
  flt::CFltChar shown = current_ = format;
  if (isPreformatted_) SetFixedFontFace(fixedFont_, &shown);
  flow_.SetCharFormat(shown);
}

}  // namespace html
