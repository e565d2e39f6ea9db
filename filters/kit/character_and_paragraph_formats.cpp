/*
 * Merges, compares and corrects formats whose `mask` tells which properties are set, and finds
 * bytes for characters that need another character set. Tables of offsets and sizes let one merge
 * function and one comparison serve several record types, while the public functions add the parts
 * that aren't plain bytes. For text, the caller passes the current character set to
 * FltFindForeignCharacter and then gives the result to FltNextCharacterSet, which returns the set
 * to continue with. The character map behind this search is built on first use and kept until the
 * program ends.
 */
#include "filters/kit/character_and_paragraph_formats.h"

#include <algorithm>
#include <cstddef>
#include <cstring>
#include <map>
#include <vector>

#include "platform/code_page.h"

namespace flt {
namespace {

// A property of a format: its bit in the mask, and the position and size of its value in the struct.
struct Member {
  uint32_t bit;
  size_t offset, size;
};
#define MEMBER(Record, bit, name)                     \
  Member {                                            \
    bit, offsetof(Record, name), sizeof(Record::name) \
  }

// These tables contain all properties that can be copied and compared as bytes. Font names, tabs and columns
// are handled separately.
#define OF(bit, name) MEMBER(tagTAVCHARA, TAVCHAR_##bit, name)
// TAVCHAR_FONT occurs twice because one bit stands for the family and the character set. It also
// covers the font name, so code that handles this bit must handle all three values.
constexpr Member kCharMembers[] = {OF(BOLD, bold),           OF(ITALIC, italic), OF(UNDERLINE, underline),
                                   OF(STRIKEOUT, strikeout), OF(HIDDEN, hidden), OF(ATTRIBUTE6, attribute6),
                                   OF(OUTLINE, outline),     OF(SHADOW, shadow), OF(FONT, fontFamily),
                                   OF(FONT, charSet),        OF(SIZE, fontSize), OF(TEXTCOLOR, textColor),
                                   OF(BACKCOLOR, backColor), OF(OFFSET, offset)};
#undef OF
#define OF(bit, name) MEMBER(tagTAVPARA, TAVPARA_##bit, name)
constexpr Member kParaMembers[] = {OF(ALIGNMENT, alignment),
                                   OF(LINEHEIGHT, lineHeight),
                                   OF(LINESPACING, lineSpacing),
                                   OF(WIDTH, width),
                                   OF(SPACEBEFORE, spaceBefore),
                                   OF(SPACEAFTER, spaceAfter),
                                   OF(LEFTINDENT, leftIndent),
                                   OF(RIGHTINDENT, rightIndent),
                                   OF(FIRSTINDENT, firstIndent),
                                   OF(LEFTBORDER, leftBorder),
                                   OF(TOPBORDER, topBorder),
                                   OF(RIGHTBORDER, rightBorder),
                                   OF(BOTTOMBORDER, bottomBorder),
                                   OF(SHADE, shade),
                                   OF(FLAG1, flag1),
                                   OF(FLAG2, flag2)};
#undef OF
#define OF(bit, name) MEMBER(tagTAVTABLE, TAVTABLE_##bit, name)
constexpr Member kTableMembers[] = {OF(ALIGNMENT, alignment),       OF(GAP, gap),
                                    OF(PADDING, padding),           OF(SPACEBEFORE, spaceBefore),
                                    OF(SPACEAFTER, spaceAfter),     OF(LEFTINDENT, leftIndent),
                                    OF(RIGHTINDENT, rightIndent),   OF(LEFTBORDER, leftBorder),
                                    OF(TOPBORDER, topBorder),       OF(RIGHTBORDER, rightBorder),
                                    OF(BOTTOMBORDER, bottomBorder), OF(SHADE, shade)};
#undef OF

// Properties set in `source` win, and the others keep their value in `target`. The mask also takes
// over bits that have no entry in `members`, such as TAVPARA_TABS, so the caller must copy those
// values itself.
template <typename Record>
void MergeMembers(std::span<const Member> members, Record* target, const Record* source) {
  for (const auto& [bit, offset, size] : members) {
    if (source->mask & bit)
      memmove(reinterpret_cast<char*>(target) + offset, reinterpret_cast<const char*>(source) + offset, size);
  }
  target->mask |= source->mask;
}

// The masks must match first: a format that explicitly turns bold off differs from one that
// doesn't mention bold. Values whose bit isn't set are ignored, even if their bytes differ.
template <typename Record>
bool AreMembersEqual(std::span<const Member> members, const Record* a, const Record* b) {
  return a->mask == b->mask && std::ranges::all_of(members, [&](const Member& member) {
           return !(a->mask & member.bit) ||
                  memcmp(reinterpret_cast<const char*>(a) + member.offset,
                         reinterpret_cast<const char*>(b) + member.offset, member.size) == 0;
         });
}

// A name that fills the whole array has no terminating zero, so the search stops at the end of the
// array.
std::string_view GetFace(const tagTAVCHARA* format) {
  return {format->fontName, strnlen(format->fontName, sizeof format->fontName)};
}

// `tabCount` may be larger than the array, for example before FltCheckParaAttr has corrected it.
// The limit keeps readers inside `tabs`.
std::span<const tagTAVTAB> GetTabs(const tagTAVPARA* format) {
  return {format->tabs, std::min<size_t>(format->tabCount, TAVPARA_MAX_TABS)};
}

std::span<const int32_t> GetColumns(const tagTAVTABLE* format) {
  return {format->columnWidths, std::min<size_t>(format->columnCount, TAVTABLE_MAX_COLUMNS)};
}

// Windows character sets and their code pages.
constexpr std::pair<uint8_t, uint32_t> kForeignPages[] = {
    {161, 1253}, {177, 1255}, {178, 1256}, {204, 1251}, {222, 874}};

// Returns the ordinary character for a superscript or subscript. The superscripts 1, 2 and 3 exist in
// Windows-1252, so they are converted only after another superscript, as in 10⁻³.
std::optional<ForeignCharacter> FindScript(char32_t character, uint8_t currentSet) {
  constexpr char32_t kFirst = 0x2070, kFirstLowered = 0x2080;
  // Has one entry for each code point from U+2070 on, and a space where there is no ordinary
  // character. U+2083 has index 19, which contains '3', and isn't below kFirstLowered, so the
  // result is a lowered 3.
  constexpr std::string_view kScripts = "0i  456789+-=()n0123456789+-=()";
  // The order matters because the position is added to '1': ² is at position 1 and gives '2'.
  constexpr std::u32string_view kOrdinaryRaised = U"¹²³";
  if (const size_t digit = kOrdinaryRaised.find(character);
      digit != kOrdinaryRaised.npos && currentSet == kRaisedCharacters)
    return ForeignCharacter{kRaisedCharacters, static_cast<char>('1' + digit)};
  const size_t index = size_t{character} - kFirst;
  if (character < kFirst || index >= kScripts.size() || kScripts[index] == ' ') return std::nullopt;
  return ForeignCharacter{character < kFirstLowered ? kRaisedCharacters : kLoweredCharacters,
                          kScripts[index]};
}

// The letters from U+1F00 to U+1FFF, which are used in ancient Greek, without breathings and iota subscripts,
// and with the modern accent. The Greek code page contains only modern letters.
constexpr char32_t kFirstAncientGreek = 0x1F00;
// The position of a letter is its distance from U+1F00, so U+1F02 is at position 2 and becomes ά.
// Inserting or removing a character would shift all later ones. A space means that there is no
// replacement.
constexpr std::u32string_view kAncientGreek =
    U"ααάάάάάάΑΑΆΆΆΆΆΆεεέέέέ  ΕΕΈΈΈΈ  ηηήήήήήήΗΗΉΉΉΉΉΉιιίίίίίίΙΙΊΊΊΊΊΊ"
    U"οοόόόό  ΟΟΌΌΌΌ  υυύύύύύύ Υ Ύ Ύ ΎωωώώώώώώΩΩΏΏΏΏΏΏάάέέήήίίόόύύώώ  "
    U"ααάάάάάάΑΑΆΆΆΆΆΆηηήήήήήήΗΗΉΉΉΉΉΉωωώώώώώώΩΩΏΏΏΏΏΏααάαά άάΑΑΆΆΑ’ι’"
    U"  ήηή ήήΈΈΉΉΗ   ιιΐΐ  ίΐΙΙΊΊ    υυΰΰρρύΰΥΥΎΎΡ     ώωώ ώώΌΌΏΏΩ   ";

// The order of the three passes sets the priority, because try_emplace keeps the first entry for a
// character. Thus a Greek letter gets its byte in the Greek set, although the Symbol font may
// contain it too.
std::map<char32_t, ForeignCharacter> MapForeign() {
  constexpr uint8_t kGreek = 161, kCyrillic = 204;
  std::map<char32_t, ForeignCharacter> characters;
  // Skips characters up to U+00FF, bytes that the code page doesn't define, and characters that
  // have a transliteration. None of these get a default form in another set.
  const auto add = [&](char32_t code, uint8_t set, int byte) {
    std::string form;
    if (code > UINT8_MAX && code != platform::kReplacementCharacter &&
        !platform::AppendTransliterated(code, &form))
      characters.try_emplace(code, ForeignCharacter{set, static_cast<char>(byte)});
  };
  for (const uint8_t set : {kCyrillic, kGreek})
    for (int byte = 0x80; byte <= UINT8_MAX; ++byte)
      add(platform::Decode(std::string(1, static_cast<char>(byte)), FltForeignCodePage(set)).front(), set,
          byte);
  // The spaces in the table are encoded as a space again, which is how the gaps are recognized and
  // skipped.
  for (size_t i = 0; i < kAncientGreek.size(); ++i)
    if (const std::string byte = platform::Encode(kAncientGreek[i], FltForeignCodePage(kGreek)); byte != " ")
      add(kFirstAncientGreek + static_cast<char32_t>(i), kGreek, byte.front());
  // The counter is an int because a uint8_t could never exceed UINT8_MAX, and the loop would not
  // end.
  for (int byte = ' '; byte <= UINT8_MAX; ++byte)
    add(platform::SymbolToUnicode(static_cast<uint8_t>(byte)), kSymbolCharacterSet, byte);
  return characters;
}

}  // namespace

void FltSetDefaultCharAttr(tagTAVCHARA* format) {
  constexpr uint8_t kRoman = 1, kAnsi = 1;
  CFltChar standard;
  standard.setFont("Times New Roman", kRoman, kAnsi);
  standard.setPoints(240);
  standard.setFgColorRaw(TAVCOLOR_SPECIAL);
  // TAVCOLOR_SPECIAL makes both colors automatic. The remaining bits of the background contain
  // white.
  standard.setBgColorRaw(TAVCOLOR_SPECIAL | 0xFFFFFF);
  // This must come after the setters, which may set bits. The values remain as defaults, but no
  // property counts as set.
  standard.mask = 0;
  *format = standard;
}

void FltSetDefaultParaAttr(tagTAVPARA* format) {
  *format = NewRecord<tagTAVPARA>();
  // The mask isn't changed here, so this is a default value and not a property that the format
  // specifies.
  format->lineSpacing = 1;
}

void FltMergeCharAttr(tagTAVCHARA* target, const tagTAVCHARA* source) {
  MergeMembers(kCharMembers, target, source);
  // The name belongs to the same bit as the family and the character set. Without this copy, the
  // target would combine the old name with the new family.
  if (source->mask & TAVCHAR_FONT) FltStrNCopy(target->fontName, GetFace(source), sizeof target->fontName);
}

void FltMergeParaAttr(tagTAVPARA* target, const tagTAVPARA* source) {
  MergeMembers(kParaMembers, target, source);
  // The tabs of the source replace the whole list of the target. The two lists aren't combined.
  if (source->mask & TAVPARA_TABS) FltSetTabs(target, GetTabs(source));
}

bool FltIsEqualCharAttr(const tagTAVCHARA* a, const tagTAVCHARA* b) {
  // Testing the mask of `a` is enough, because AreMembersEqual has already found both masks equal.
  // Font names are compared without regard to case.
  return AreMembersEqual(kCharMembers, a, b) &&
         (!(a->mask & TAVCHAR_FONT) || platform::EqualNoCase(GetFace(a), GetFace(b)));
}

bool FltIsEqualParaAttr(const tagTAVPARA* a, const tagTAVPARA* b) {
  const auto same = [](const tagTAVTAB& x, const tagTAVTAB& y) {
    return x.position == y.position && x.kind == y.kind;
  };
  return AreMembersEqual(kParaMembers, a, b) &&
         (!(a->mask & TAVPARA_TABS) || std::ranges::equal(GetTabs(a), GetTabs(b), same));
}

// Clears the bits of properties that have the same value as in the style or, where the style
// doesn't set them, as in the default format. The values themselves stay in the struct.
void FltRemoveInheritedParaAttr(tagTAVPARA* format, const tagTAVPARA& style) {
  tagTAVPARA own = *format, inherited;
  FltSetDefaultParaAttr(&inherited);
  FltMergeParaAttr(&inherited, &style);
  uint32_t same = 0;
  // Handles one property at a time: `bits & -bits` isolates the lowest set bit, and `bits & (bits
  // - 1)` removes it. For 6, the loop tests 2 and then 4. Both formats get the same single bit as
  // their mask, so the comparison is about this property alone.
  for (uint32_t bits = format->mask; bits; bits &= bits - 1) {
    own.mask = inherited.mask = bits & -bits;
    if (FltIsEqualParaAttr(&own, &inherited)) same |= own.mask;
  }
  // In an infobase, a hanging indent can't be larger than the left indent that the same format specifies.
  // Therefore, both indents stay together.
  if (format->firstIndent < 0 && !(same & TAVPARA_FIRSTINDENT)) same &= ~TAVPARA_LEFTINDENT;
  // Example: the format has a left indent of 720 and a first indent of -360, and the style has 720
  // and 0. The left indent is the same, but its bit is kept because the first indent differs.
  format->mask &= ~same;
}

bool FltIsEqualTableFormat(const tagTAVTABLE* a, const tagTAVTABLE* b) {
  // The column widths must agree in number as well as in value.
  return AreMembersEqual(kTableMembers, a, b) &&
         (!(a->mask & TAVTABLE_COLUMNS) || std::ranges::equal(GetColumns(a), GetColumns(b)));
}

// Compares values without looking at the masks, so both formats must already contain the values
// that are in effect, including those from the style.
bool FltShareBorderBox(const tagTAVPARA& a, const tagTAVPARA& b) {
  constexpr tagTAVBORDER tagTAVPARA::*kSides[] = {&tagTAVPARA::leftBorder, &tagTAVPARA::topBorder,
                                                  &tagTAVPARA::rightBorder, &tagTAVPARA::bottomBorder};
  const auto isSame = [&](auto side) {
    const tagTAVBORDER &ofA = a.*side, &ofB = b.*side;
    return ofA.width == ofB.width && ofA.space == ofB.space && ofA.color == ofB.color;
  };
  // At least one side must have a visible border, otherwise two paragraphs without borders would
  // share a box. Of the first indents, just the hanging part counts: 0 and 360 match, but 0 and
  // -360 don't.
  return std::ranges::any_of(kSides, [&](auto side) { return (a.*side).width > 0; }) &&
         std::ranges::all_of(kSides, isSame) && a.leftIndent == b.leftIndent &&
         a.rightIndent == b.rightIndent && std::min(a.firstIndent, 0) == std::min(b.firstIndent, 0);
}

// Returns whether the format was valid as passed. The work is done on a copy, so `format` stays
// unchanged unless `correct` is true.
bool FltCheckParaAttr(tagTAVPARA* format, bool correct) {
  constexpr uint32_t kAlignments = 4;
  tagTAVPARA corrected = *format;
  // A value out of range becomes 0 instead of the nearest limit: 40000 twips give 0, not 32767.
  // Values whose bit isn't set are left alone.
  const auto checkMeasure = [&](uint32_t bit, int32_t& twips) {
    if (corrected.mask & bit && (twips < 0 || twips > INT16_MAX)) twips = 0;
  };
  if (corrected.mask & TAVPARA_ALIGNMENT && corrected.alignment >= kAlignments) corrected.alignment = 0;
  checkMeasure(TAVPARA_LINEHEIGHT, corrected.lineHeight);
  checkMeasure(TAVPARA_WIDTH, corrected.width);
  checkMeasure(TAVPARA_SPACEBEFORE, corrected.spaceBefore);
  checkMeasure(TAVPARA_SPACEAFTER, corrected.spaceAfter);
  checkMeasure(TAVPARA_LEFTINDENT, corrected.leftIndent);
  checkMeasure(TAVPARA_RIGHTINDENT, corrected.rightIndent);
  // The first line can't start to the left of the margin. This is checked only if both the left indent and
  // the indent of the first line are set. If one of them is missing, it comes from the style, which isn't
  // known here.
  constexpr uint32_t kIndents = TAVPARA_LEFTINDENT | TAVPARA_FIRSTINDENT;
  // Must follow the check of the left indent, which may have changed it: if -100 has become 0, a
  // first indent of -50 must become 0 too. With a left indent of 360, a first indent of -720
  // becomes -360. The sum has 64 bits because a very negative first indent could overflow 32 bits.
  if ((corrected.mask & kIndents) == kIndents && int64_t{corrected.firstIndent} + corrected.leftIndent < 0) {
    corrected.firstIndent = -std::max(corrected.leftIndent, -INT32_MAX);
  }
  if (corrected.mask & TAVPARA_TABS) corrected.tabCount = static_cast<uint32_t>(GetTabs(&corrected).size());

  // Each correction changes the copy, so a difference means that something was invalid. The
  // comparison has to come before the assignment, which would make both equal.
  const bool valid = memcmp(&corrected, format, sizeof corrected) == 0;
  if (correct) *format = corrected;
  return valid;
}

// Tabs beyond TAVPARA_MAX_TABS are dropped. An empty span still sets the bit, so the format then
// states that it has no tabs, instead of leaving them to the style.
void FltSetTabs(tagTAVPARA* format, std::span<const tagTAVTAB> tabs) {
  format->mask |= TAVPARA_TABS;
  format->tabCount = static_cast<uint32_t>(std::min<size_t>(tabs.size(), TAVPARA_MAX_TABS));
  // Also clears the unused entries, so that nothing remains of a longer earlier list.
  for (size_t i = 0; i < TAVPARA_MAX_TABS; ++i) format->tabs[i] = i < tabs.size() ? tabs[i] : tagTAVTAB{};
}

// Adds a tab at the left indent of a paragraph with a hanging indent, so that text after a tab in
// the first line can align with the following lines.
void FltAddHangingTab(tagTAVPARA* format) {
  constexpr int32_t kHalfInch = 720;
  const std::span<const tagTAVTAB> tabs = GetTabs(format);
  const int32_t indent = format->leftIndent;
  if (format->firstIndent >= 0 || indent <= 0) return;
  // Without tabs of its own, the paragraph is taken to have default stops every half inch. An
  // indent of 1440 with a first indent of -720 needs no tab. With -1080, the line would start at
  // 360 and reach the stop at 720 first, so a tab is added.
  if (tabs.empty() && indent % kHalfInch == 0 && format->firstIndent >= -kHalfInch) return;
  // Relies on tabs in ascending order, and the insertion keeps that order: 360 and 1440 with an
  // indent of 720 become 360, 720 and 1440.
  const auto next = std::ranges::find_if(tabs, [&](const tagTAVTAB& tab) { return tab.position >= indent; });
  if (next != tabs.end() && next->position == indent) return;
  // The copy is needed because `tabs` refers to the array that FltSetTabs overwrites. If the list
  // was already full, the last tab is lost.
  std::vector<tagTAVTAB> all(tabs.begin(), tabs.end());
  all.insert(all.begin() + (next - tabs.begin()), {indent});
  FltSetTabs(format, all);
}

// Returns 0 for a set that isn't in the table. Callers use this to recognize sets that have no
// foreign code page.
uint32_t FltForeignCodePage(uint8_t characterSet) {
  for (const auto& [set, page] : kForeignPages)
    if (set == characterSet) return page;
  return 0;
}

uint8_t FltForeignCharacterSet(uint32_t codePage) {
  for (const auto& [set, page] : kForeignPages)
    if (page == codePage) return set;
  return 0;
}

// Prefers `currentSet` to the default form, so that text doesn't change its set without need. The
// map is built from the Cyrillic, Greek and Symbol sets, so a Hebrew letter is found here only if
// the current set is already 177.
std::optional<ForeignCharacter> FltFindForeignCharacter(char32_t character, uint8_t currentSet) {
  if (const auto script = FindScript(character, currentSet)) return script;
  static const auto* const kCharacters = new std::map<char32_t, ForeignCharacter>(MapForeign());
  const auto found = kCharacters->find(character);
  const auto defaultForm = found == kCharacters->end() ? std::nullopt : std::optional(found->second);
  // ASCII characters get page 0 and so never take a form from the current set. FltNextCharacterSet
  // decides whether they interrupt it.
  const uint32_t page = character < 0x80 ? 0 : FltForeignCodePage(currentSet);
  if (!page || (defaultForm && defaultForm->characterSet == currentSet)) return defaultForm;
  const std::string byte = platform::Encode(character, page);
  // If the current code page doesn't yield exactly one byte, the default form is used, which may
  // be empty.
  return byte.size() == 1 ? ForeignCharacter{currentSet, byte[0]} : defaultForm;
}

// `foreign` must be the result of FltFindForeignCharacter for the same character and set. A return
// value of 0 means the ordinary character set.
uint8_t FltNextCharacterSet(char32_t character, const std::optional<ForeignCharacter>& foreign,
                            uint8_t currentSet) {
  if (foreign) return foreign->characterSet;
  // A set without a code page in the table ends at the first character that has no foreign form.
  if (!FltForeignCodePage(currentSet)) return 0;
  const bool isLetter = character < 0x80 && platform::IsLetter(static_cast<char>(character));
  std::string form;
  // Spaces, digits and punctuation stay in the current set, as do characters whose transliteration
  // is empty. In Greek text, a space thus keeps 161, while the letter 'a' returns 0.
  return (character < 0x80 && !isLetter) || (platform::AppendTransliterated(character, &form) && form.empty())
             ? currentSet
             : 0;
}

std::string FltToUpper(std::string_view text, uint8_t characterSet) {
  constexpr std::u32string_view kPairs =  // each uppercase letter is followed by its lowercase letter
      U"ΑαΒβΓγΔδΕεΖζΗηΘθΙιΚκΛλΜμΝνΞξΟοΠπΡρΣσΣςΤτΥυΦφΧχΨψΩωΆάΈέΉήΊίΌόΎύΏώΪϊΫϋ"
      U"АаБбВвГгДдЕеЖжЗзИиЙйКкЛлМмНнОоПпРрСсТтУуФфХхЦцЧчШшЩщЪъЫыЬьЭэЮюЯя"
      U"ЁёҐґЂђЃѓЄєЅѕІіЇїЈјЉљЊњЋћЌќЎўЏџ";
  // In the Symbol font, the bytes of a letter pair can be unrelated signs: 'j' is a phi, but 'J'
  // is a theta.
  if (characterSet == kSymbolCharacterSet) return std::string(text);
  const uint32_t page = FltForeignCodePage(characterSet);
  if (!page) return platform::ToUpper(text);
  std::string capitals;
  for (const char byte : text) {
    // Bytes can be decoded one by one because each code page in kForeignPages uses a single byte
    // per character.
    const size_t at = kPairs.find(platform::Decode({&byte, 1}, page).front());
    // Lowercase letters are at odd positions, with their capital just before them: α is at 1 and Α
    // at 0. The test for npos is necessary because npos is odd too. Letters without a pair keep
    // their byte.
    const bool isSmall = at != kPairs.npos && at % 2 == 1;
    capitals += isSmall ? platform::Encode(kPairs[at - 1], page) : std::string{byte};
  }
  return capitals;
}

// The result always ends with a zero if `size` isn't 0: "Symbol" with a size of 5 becomes "Symb".
// The rest of the buffer is filled with zeros, so no part of an older, longer string remains.
void FltStrNCopy(char* destination, std::string_view source, size_t size) {
  if (!size) return;
  const size_t length = std::min(source.size(), size - 1);
  // Skips the call for an empty view, whose data pointer may be null. The source may overlap the
  // destination, so the move comes before the zeros are written.
  if (length) memmove(destination, source.data(), length);
  memset(destination + length, 0, size - length);
}

void CFltChar::setFont(std::string_view face, uint8_t family, uint8_t characterSet) {
  FltStrNCopy(fontName, face, sizeof fontName);
  fontFamily = family;
  // The name and the family are stored directly, because the one bit passed here covers them as
  // well.
  Set(TAVCHAR_FONT, charSet, characterSet);
}

// Keeps a font that the format already sets and changes just its character set. Symbol is the
// exception: its bytes need the Symbol font, so the current name and family are replaced.
void CFltChar::setForeignFont(uint8_t characterSet) {
  const bool isSymbol = characterSet == kSymbolCharacterSet, hasFace = mask & TAVCHAR_FONT && !isSymbol;
  const std::string face = hasFace ? fontName : isSymbol ? "Symbol" : "Times New Roman";
  setFont(face, hasFace ? fontFamily : 1, characterSet);
}

void CFltChar::setFgColor(const FLTRGB& color) {
  // Red is in the lowest byte: 255, 128 and 0 give 0x0080FF. An automatic color keeps its three
  // components beside the flag, so GetFgColor can return them.
  setFgColorRaw(color.red | color.green << 8 | color.blue << 16 | (color.automatic ? TAVCOLOR_SPECIAL : 0));
}

FLTRGB CFltChar::GetFgColor() const {
  return {uint8_t(textColor), uint8_t(textColor >> 8), uint8_t(textColor >> 16),
          (textColor & TAVCOLOR_SPECIAL) != 0};
}

}  // namespace flt
