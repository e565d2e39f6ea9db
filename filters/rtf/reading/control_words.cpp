/*
 * Translates the name of an RTF control word into the Word value that stands for it. The names
 * come from two sources, a table that gives each handled word its value and a list of words that
 * all share kUnhandled, and MakeTable joins them into one hash table. FindWord has that table
 * built on its first call and only reads it from then on. A name from neither source gives
 * kUnknown, so a caller can tell a word that is known but not handled from one that isn't known.
 */
#include "filters/rtf/reading/control_words.h"

#include <unordered_map>

namespace rtf::reading {
namespace {

using enum Word;
using Table = std::unordered_map<std::string_view, Word>;

// clang-format off
constexpr Table::value_type kHandledWords[] = {
    {"b", kBold}, {"i", kItalic}, {"ul", kUnderline}, {"uld", kUnderline}, {"uldash", kUnderline},
    {"uldashd", kUnderline}, {"uldashdd", kUnderline}, {"uldb", kUnderline}, {"ulhair", kUnderline},
    {"ulth", kUnderline}, {"ulw", kUnderline}, {"ulwave", kUnderline}, {"ulhwave", kUnderline},
    {"ulldash", kUnderline}, {"ulthd", kUnderline}, {"ulthdash", kUnderline}, {"ulthdashd", kUnderline},
    {"ulthdashdd", kUnderline}, {"ulthldash", kUnderline}, {"ululdbwave", kUnderline}, {"ulnone", kNoUnderline},
    {"v", kHidden}, {"strike", kStrikeout}, {"striked", kStrikeout}, {"expnd", kExpanded},
    {"expndtw", kExpanded}, {"outl", kOutline}, {"shad", kShadow}, {"caps", kCapitals},
    {"loch", kWesternFont}, {"deleted", kDeleted}, {"plain", kPlain}, {"fs", kFontSize}, {"up", kUp}, {"dn", kDown},
    {"super", kSuper}, {"sub", kSub}, {"nosupersub", kOnBaseline}, {"nospaceforul", kOnBaseline},
    {"cf", kTextColor}, {"cb", kBackColor}, {"chcbpat", kBackColor}, {"highlight", kHighlight}, {"f", kFont}, {"cs", kCharStyle},
    {"s", kParaStyle}, {"pard", kPlainParagraph}, {"dropcapli", kDropCap}, {"outlinelevel", kOutlineLevel}, {"ql", kLeft},
    {"qc", kCentered}, {"qr", kRight}, {"qj", kJustified}, {"fi", kFirstIndent}, {"li", kLeftIndent},
    {"ri", kRightIndent}, {"sb", kSpaceBefore}, {"sa", kSpaceAfter}, {"sl", kLineSpacing}, {"slmult", kLineIsMultiple}, {"keep", kKeep},
    {"keepn", kKeepWithNext}, {"contextualspace", kJoinsItsStyle}, {"pagebb", kPageBreakBefore}, {"intbl", kInTable},
    {"itap", kTableDepth}, {"yts", kFromTableStyle},
    {"shading", kShading}, {"cfpat", kShadingFore}, {"cbpat", kShadingBack}, {"deftab", kDefaultTab},
    {"tqc", kTabCentered},
    {"tqr", kTabRight}, {"tqdec", kTabDecimal}, {"tldot", kTabDots}, {"tleq", kTabHyphens},
    {"tlhyph", kTabHyphens}, {"tlul", kTabLine}, {"tlth", kTabLine}, {"tx", kTabStop}, {"tb", kTabBar},
    {"brdrl", kLeftBorder}, {"pgbrdrl", kLeftBorder}, {"brdrt", kTopBorder}, {"pgbrdrt", kTopBorder},
    {"brdrr", kRightBorder}, {"pgbrdrr", kRightBorder}, {"brdrb", kBottomBorder},
    {"pgbrdrb", kBottomBorder}, {"box", kBox}, {"brdrbtw", kBorderBetween}, {"brdrbar", kOtherBorder},
    {"chbrdr", kOtherBorder}, {"cldglu", kOtherBorder}, {"cldgll", kOtherBorder}, {"brdrs", kBorderSingle},
    {"brdrth", kBorderThick}, {"brdrdb", kBorderDouble}, {"brdrsh", kBorderShadow}, {"brdrw", kBorderWidth},
    {"brdrcf", kBorderColor}, {"brsp", kBorderSpace}, {"trowd", kRowDefaults}, {"trgaph", kRowGap},
    {"clpadt", kCellPaddingLeft}, {"clpadl", kCellPaddingAbove}, {"clpadb", kCellPaddingBelow},
    {"trql", kRowLeft}, {"trqr", kRowRight}, {"trqc", kRowCentered}, {"trleft", kRowLeftEdge},
    {"trrh", kRowHeight}, {"trhdr", kRowIsHeader}, {"trkeep", kRowKeep}, {"trbrdrl", kRowLeftBorder},
    {"trbrdrt", kRowTopBorder}, {"trbrdrr", kRowRightBorder}, {"trbrdrb", kRowBottomBorder},
    {"trbrdrh", kRowInnerBorder}, {"trbrdrv", kColumnBorder}, {"clbrdrl", kCellLeftBorder},
    {"clbrdrt", kCellTopBorder}, {"clbrdrr", kCellRightBorder}, {"clbrdrb", kCellBottomBorder},
    {"clshdng", kCellShading}, {"clcfpat", kCellShadingFore}, {"clcbpat", kCellShadingBack},
    {"clftswidth", kCellWidthUnit}, {"clvertalt", kCellTop}, {"clvertalb", kCellBottom},
    {"clvertalc", kCellCentered}, {"clmrg", kCellJoinsLeft}, {"clvmrg", kCellJoinsAbove},
    {"cellx", kCellEdge}, {"par", kParagraph}, {"sect", kSection}, {"line", kLine}, {"page", kPage},
    {"tab", kTab}, {"cell", kCell}, {"row", kRow}, {"nestcell", kNestedCell}, {"nestrow", kNestedRow},
    {"chftn", kNoteMark}, {"lquote", kLeftQuote}, {"rquote", kRightQuote}, {"ldblquote", kLeftDoubleQuote},
    {"rdblquote", kRightDoubleQuote}, {"emdash", kEmDash}, {"endash", kEnDash}, {"bullet", kBullet},
    {"emspace", kSpace}, {"enspace", kSpace}, {"rtf", kRtf}, {"mac", kMac}, {"pc", kPc}, {"pca", kPca},
    {"ansicpg", kCodePage}, {"deff", kDefaultFont}, {"froman", kRoman}, {"fswiss", kSwiss},
    {"fmodern", kModern}, {"fscript", kScript}, {"fdecor", kDecorative}, {"fcharset", kCharacterSet},
    {"cpg", kFontCodePage}, {"red", kRed}, {"green", kGreen}, {"blue", kBlue},
    {"ds", kOtherStyle}, {"ts", kOtherStyle}, {"pngblip", kPng}, {"jpegblip", kJpeg}, {"emfblip", kEmf},
    {"wmetafile", kWmf}, {"dibitmap", kDib}, {"wbitmap", kDeviceBitmap}, {"macpict", kMacPicture}, {"wbmbitspixel", kBitsPerPixel},
    {"wbmwidthbytes", kBytesPerRow}, {"picw", kPictureWidth}, {"pich", kPictureHeight},
    {"picwgoal", kGoalWidth}, {"pichgoal", kGoalHeight}, {"picscalex", kScaleX}, {"picscaley", kScaleY},
    {"objemb", kEmbedded}, {"shpleft", kShapeLeft}, {"shptop", kShapeTop},
    {"shpright", kShapeRight}, {"shpbottom", kShapeBottom}, {"objw", kObjectWidth}, {"objh", kObjectHeight}, {"bkmkpub", kPublished},
    {"chpgn", kPageNumber}, {"chdate", kDate}, {"chtime", kTime},
    {"ftnalt", kEndnote}, {"aftnnar", kArabicEndnotes}, {"saftnnar", kArabicEndnotes},
    {"sectd", kSectionDefaults}, {"sbkpage", kSectionOnNewPage}, {"sbkeven", kSectionOnNewPage},
    {"sbkodd", kSectionOnNewPage}, {"sbknone", kSectionOnSamePage}, {"sbkcol", kSectionOnSamePage},
    {"ffres", kFormResult}, {"ffdefres", kFormDefault},
    {"operator", kSkipped}, {"keywords", kSkipped}, {"revtim", kSkipped}, {"printim", kSkipped},
    {"buptim", kSkipped}, {"creatim", kSkipped}, {"company", kSkipped}, {"manager", kSkipped},
    {"category", kSkipped}, {"generator", kSkipped}, {"template", kSkipped}, {"nextfile", kSkipped},
    {"private", kSkipped}, {"filetbl", kSkipped}, {"revtbl", kSkipped}, {"listtable", kSkipped},
    {"listoverridetable", kSkipped}, {"pn", kSkipped}, {"pntxta", kSkipped}, {"pntxtb", kSkipped},
    {"nonesttables", kSkipped}, {"ftnsep", kSkipped}, {"ftnsepc", kSkipped}, {"ftncn", kSkipped},
    {"aftnsep", kSkipped}, {"aftnsepc", kSkipped}, {"aftncn", kSkipped}, {"txe", kSkipped},
    {"rxe", kSkipped}, {"bkmkend", kSkipped}, {"atnauthor", kSkipped}, {"atndate", kSkipped},
    {"atnref", kSkipped}, {"datafield", kSkipped}, {"keycode", kSkipped},
    {"falt", kSkipped}, {"panose", kSkipped}, {"fname", kSkipped}, {"fontemb", kSkipped},
    {"objalias", kSkipped}, {"objclass", kSkipped}, {"objname", kSkipped}, {"objsect", kSkipped},
    {"fonttbl", kFontTable}, {"colortbl", kColorTable}, {"stylesheet", kStyleSheet}, {"info", kInformation},
    {"title", kTitle}, {"author", kAuthor}, {"subject", kSubject}, {"comment", kAbstract},
    {"doccomm", kRemark}, {"header", kHeader}, {"headerr", kHeader}, {"headerl", kOtherHeader},
    {"headerf", kOtherHeader}, {"footer", kFooter}, {"footerr", kFooter}, {"footerl", kOtherFooter},
    {"footerf", kOtherFooter}, {"footnote", kFootnote}, {"annotation", kAnnotation}, {"atnid", kInitials},
    {"bkmkstart", kBookmark}, {"field", kField}, {"fldinst", kFieldInstruction}, {"fldrslt", kFieldResult},
    {"formfield", kFormData}, {"ffl", kFormChoice},
    {"xe", kIndexEntry}, {"tc", kIndexEntry}, {"listtext", kListText}, {"pntext", kListText}, {"nesttableprops", kNestedRowDefinition},
    {"upr", kTwoEncodings}, {"ud", kUnicodeHalf}, {"pict", kPicture}, {"shppict", kPreferredPicture},
    {"nonshppict", kStandInPicture}, {"shp", kShape}, {"shpgrp", kShape}, {"shpinst", kShapeInstructions},
    {"sp", kShapeProperty}, {"sn", kPropertyName}, {"sv", kPropertyValue}, {"shptxt", kTextBox}, {"do", kShapeInstructions}, {"dptxbxtext", kTextBox},
    {"shprslt", kShapeResult}, {"mmath", kEquation}, {"momathpara", kEquation}, {"momath", kEquation},
    {"mmathpict", kEquationPicture}, {"object", kObject}, {"objdata", kObjectData}, {"result", kObjectResult},
};
// clang-format on

Table MakeTable() {
  // The handled words go in first, because emplace below leaves an existing key as it is. A word
  // that stood in both sources would therefore keep its value from here and not become kUnhandled.
  // The keys are views and not copies, which works because the literals behind them last as long
  // as the program.
  Table table(std::begin(kHandledWords), std::end(kHandledWords));
  for (std::string_view rest = kUnhandledWords; !rest.empty();) {
    // Each word needs a space after it, the last one too. Without it, find returns npos, end + 1
    // wraps around to 0, nothing is removed, and the loop doesn't end.
    const size_t end = rest.find(' ');
    // The key points into the list itself, so the characters of kUnhandledWords must outlive the
    // table. Two spaces in a row would enter the empty name, since end is then 0.
    table.emplace(rest.substr(0, end), kUnhandled);
    // The + 1 removes the space along with the word: in "ab cd ", end is 2, three characters go,
    // and "cd " is left for the next pass, which empties the view and ends the loop.
    rest.remove_prefix(end + 1);
  }
  return table;
}

}  // namespace

// The comparison is exact, so the name must come without its backslash and its number: "fs" gives
// kFontSize, but "fs24" and "FS" match no handled word. Different names can give the same value,
// as "uld" and "ulw" both give kUnderline, and a caller that needs the difference must look at the
// name itself.
Word FindWord(std::string_view name) {
  // The language guarantees that this is initialized once, even if several threads make the first
  // call together. The table is never deleted, so lookups still work while static objects are
  // destroyed at exit. Table is the alias from the unnamed namespace; content.h declares a struct
  // with this name in rtf::reading, and including it here would make the name ambiguous.
  static const Table& table = *new Table(MakeTable());
  // Unlike operator[], find adds no entry for a missing name, so the table doesn't grow and keeps
  // no view of the caller's text.
  const auto found = table.find(name);
  // Neither source enters kUnknown as a value, so this result means that the name is missing from
  // both.
  return found == table.end() ? kUnknown : found->second;
}

}  // namespace rtf::reading
