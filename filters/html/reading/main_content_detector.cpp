#include "filters/html/reading/main_content_detector.h"

#include <algorithm>
#include <optional>
#include <unordered_map>

#include "filters/html/reading/anchors.h"
#include "filters/html/reading/mathml_to_text_converter.h"
#include "filters/html/reading/tab_panel_name_finder.h"
#include "filters/html/syntax/character_classes.h"
#include "filters/html/text/attribute_values.h"
#include "platform/damaged_utf8_reader.h"

namespace html {
namespace {

using enum Element;

enum class Kind : uint8_t { kOther, kTitle, kMain, kMenu, kHidden, kControl };

// An element whose end tag was found. If the end tag is missing, an element is never left out of the import,
// because too much text could be lost.
struct Range {
  Kind kind;
  size_t first, last;  // token numbers of its start tag and end tag
  size_t words;        // words in the element, except those in nested titles, hidden elements and controls
  std::string id;
  Kind shown;  // its kind after a click has made it visible
  // If the element is hidden directly below a heading or a term, the element of this heading or term.
  Element heading = kUnknown;
  bool isAnswer = false;  // whether it is the answer to a question, which is a heading or a term
};

// Hidden table rows are imported like visible ones, because manuals often hide the rows of long lists until
// the user expands them.
bool IsRow(const Token& tag) {
  return tag.element == kRow || common::EqualIgnoringAsciiCase(tag.name, "tbody");
}

bool IsHidden(const Token& tag) {
  if (IsRow(tag)) return false;
  // A tab is hidden only until the user clicks it, so its text is imported.
  if (HasWord(tag.SearchForAttr("role"), "tabpanel")) return false;
  // The same is true for diagrams in manuals made with Doxygen.
  if (HasWord(tag.SearchForAttr("class"), "dyncontent")) return false;
  if (tag.HasAttr("hidden")) return !HasWord(tag.SearchForAttr("hidden"), "until-found");
  std::string style = common::ToAsciiLower(tag.SearchForAttr("style").value_or(""));
  std::erase_if(style, IsWhiteSpace);
  return style.find("display:none") != style.npos;
}

// Reports whether the style sheet of a generator hides the element: the tooltips in manuals made with
// Doxygen, and the link "[edit]" next to the headings of a wiki, which isn't shown on paper. Also returns
// true for the first copy of a formula from MathJax 2, because MathML follows.
bool IsHiddenByStyleSheet(const Token& tag) {
  if (common::EqualIgnoringAsciiCase(tag.name, "nobr") && tag.HasAttr("aria-hidden")) return true;
  const std::optional<std::string> name = tag.SearchForAttr("class");
  return HasWord(name, "ttc") || HasWord(name, "mw-editsection");
}

Kind GetKind(const Token& tag, bool isShown = false) {
  const auto isNamed = [&](auto... names) {
    return (common::EqualIgnoringAsciiCase(tag.name, names) || ...);
  };
  if (tag.element == kTitle) return Kind::kTitle;
  // If the whole page is hidden, a script will make it visible, so its text is imported.
  if (tag.element == kBody || isNamed("html")) return Kind::kOther;
  if (IsHiddenByStyleSheet(tag) || (!isShown && IsHidden(tag))) return Kind::kHidden;
  if (tag.element == kControl || isNamed("annotation", "annotation-xml")) return Kind::kControl;
  if (isNamed("dialog") && !tag.HasAttr("open")) return Kind::kControl;
  const std::optional<std::string> role = tag.SearchForAttr("role");
  if (isNamed("nav", "search") || HasWord(role, "navigation") || HasWord(role, "search")) return Kind::kMenu;
  return isNamed("main") || HasWord(role, "main") ? Kind::kMain : Kind::kOther;
}

bool EndsParagraph(Element element) {
  return IsHeading(element) || (element >= kParagraph && element <= kSmallFixedBlock) || element == kRule ||
         element == kList || element == kOrderedList || element == kTable;
}

size_t CountWords(std::string_view text) {
  // The lowest first byte of Chinese, Japanese and Korean characters in UTF-8. In these languages, there are
  // few or no blanks between words, so each character with this first byte or a higher one counts as a word.
  constexpr char kFirstWithoutBlanks = '\xE3';
  size_t words = 0;
  bool isInWord = false;
  for (const char c : text) {
    const bool isBlank = c == ' ' || IsControl(c);
    words += !isBlank && (!isInWord || static_cast<uint8_t>(c) >= static_cast<uint8_t>(kFirstWithoutBlanks));
    isInWord = !isBlank;
  }
  return words;
}

// Finds the end tag of each start tag, and collects the elements that aren't ordinary text, such as titles,
// menus and hidden elements.
class Elements {
 public:
  void Add(const Token& token, size_t number) {
    if (token.kind == Token::kText) AddText(token.text, number);
    if (token.kind == Token::kStartTag) Begin(token, number);
    if (token.kind == Token::kEndTag) End(token, number);
  }
  size_t CountAllWords() const { return words_; }
  // Returns the elements in the order of their start tags.
  std::vector<Range> TakeRanges() {
    std::ranges::sort(ranges_, {}, &Range::first);
    return std::move(ranges_);
  }

 private:
  // A tag name in lowercase, and the number of open elements with this name.
  using Name = std::pair<const std::string, size_t>;
  struct Open {
    Name* name;
    Element element;
    bool isInHeading;
    Range range;
  };

  void AddText(std::string_view text, size_t number) {
    // When a browser saves a page, it writes the tags inside NOSCRIPT as text. This text isn't visible.
    if (Trim(text).starts_with('<') && names_["noscript"] > 0) {
      ranges_.push_back({Kind::kHidden, number, number, 0, {}, Kind::kHidden});
      return;
    }
    const size_t words = CountWords(text);
    words_ += words;
    if (words == 0 || openControls_ > 0) return;
    heading_ = kUnknown;
    if (openHidden_ == 0 && !isInHeading_) lastBelowHeading_.reset();
  }

  Name* FindName(const Token& tag) { return &*names_.try_emplace(common::ToAsciiLower(tag.name)).first; }

  void Begin(const Token& tag, size_t number) {
    while (EndsParagraph(tag.element) && !open_.empty() && open_.back().element == kParagraph) Pop();
    Kind kind = GetKind(tag);
    const bool isMath = common::EqualIgnoringAsciiCase(tag.name, "math");
    if (tag.content == Content::kNone) {
      // A wiki hides the formula, and shows a picture of it instead. The picture follows the hidden element.
      constexpr size_t kMaxDistance = 3;
      if (tag.element == kImage && wasFormulaHidden_ && number <= formulaEnd_ + kMaxDistance)
        kind = Kind::kHidden;
      if (kind == Kind::kHidden) ranges_.push_back({kind, number, number, 0, {}, Kind::kOther});
      return;
    }
    if (isMath)
      wasFormulaHidden_ =
          !open_.empty() && open_.back().element == kSpan && open_.back().range.kind == Kind::kHidden;
    if (isMath && wasFormulaHidden_) {
      open_.back().range.kind = open_.back().range.shown;
      --openHidden_;
    }
    // KaTeX writes each formula twice: as MathML, and then as formatted HTML. The second copy is skipped.
    if (formulaEnd_ && number == formulaEnd_ + 2 && HasWord(tag.SearchForAttr("class"), "katex-html"))
      kind = Kind::kControl;
    // A button in a heading expands the text below. Its caption is the text of the heading, so it is kept.
    const bool isInHeading = (!open_.empty() && open_.back().isInHeading) || IsHeading(tag.element) ||
                             common::EqualIgnoringAsciiCase(tag.name, "summary");
    if (kind == Kind::kControl && tag.element == kControl && isInHeading) kind = Kind::kOther;
    if (IsHeading(tag.element) || tag.element == kTerm || tag.element == kDescription)
      isInHeading_ = tag.element != kDescription;
    std::string id = kind == Kind::kHidden ? tag.SearchForAttr("id").value_or("") : "";
    const Kind shown = kind == Kind::kHidden ? GetKind(tag, true) : kind;
    const Element heading = kind == Kind::kHidden && tag.element != kSpan ? heading_ : kUnknown;
    open_.push_back(
        {FindName(tag), tag.element, isInHeading, {kind, number, 0, words_, std::move(id), shown, heading}});
    ++open_.back().name->second;
    openHidden_ += kind == Kind::kHidden;
    openControls_ += kind == Kind::kControl;
  }

  void End(const Token& tag, size_t number) {
    if (common::EqualIgnoringAsciiCase(tag.name, "math")) formulaEnd_ = number;
    const Name* const name = FindName(tag);
    if (name->second == 0) return;
    if (IsHeading(tag.element) || tag.element == kTerm) {
      isInHeading_ = false;
      // The heading of the highest level is the title or the logo of the page, not a question.
      heading_ = tag.element == kH1 ? kUnknown : tag.element;
    }
    while (open_.back().name != name) Pop();
    Range range = std::move(open_.back().range);
    Pop();
    if (range.kind == Kind::kOther) return;
    range.last = number;
    const size_t before = std::exchange(range.words, words_ - range.words);
    if (range.kind != Kind::kMain && range.kind != Kind::kMenu) words_ = before;
    if (range.heading != kUnknown && range.words > 0) FindAnswer(&range);
    ranges_.push_back(std::move(range));
  }

  // A page hides the answers to questions until the user clicks the question. A single hidden text below a
  // heading is usually a message or a menu. Therefore, the page must hide text below two headings of the same
  // level, and must show nothing between this text and the second heading.
  void FindAnswer(Range* range) {
    if (lastBelowHeading_ && ranges_[*lastBelowHeading_].heading == range->heading)
      range->isAnswer = ranges_[*lastBelowHeading_].isAnswer = true;
    lastBelowHeading_ = ranges_.size();
  }

  void Pop() {
    --open_.back().name->second;
    openHidden_ -= open_.back().range.kind == Kind::kHidden;
    openControls_ -= open_.back().range.kind == Kind::kControl;
    open_.pop_back();
  }

  std::unordered_map<std::string, size_t> names_;
  std::vector<Open> open_;
  std::vector<Range> ranges_;
  size_t words_ = 0, formulaEnd_ = 0;
  bool wasFormulaHidden_ = false;  // whether the last formula was in a hidden element
  size_t openHidden_ = 0, openControls_ = 0;
  Element heading_ = kUnknown;  // the last heading or term, if there is no text after it
  bool isInHeading_ = false;    // whether a heading or a term is open
  // The index of the last text that is hidden directly below a heading, if only headings follow it.
  std::optional<size_t> lastBelowHeading_;
};

// Adds the IDs of elements that may appear when the user clicks the tag: the IDs in `aria-controls`, and
// every quoted word in its script.
void FindOpened(const Token& tag, std::unordered_set<std::string>* ids) {
  const std::string controlled = tag.SearchForAttr("aria-controls").value_or("");
  for (std::string_view rest = controlled; !rest.empty();)
    if (const std::string_view id = TakeUntil(rest, kWhiteSpace); !id.empty()) ids->emplace(id);
  const std::string address = tag.SearchForAttr("href").value_or("");
  for (const std::string& script : {tag.SearchForAttr("onclick").value_or(""),
                                    StartsWithIgnoringCase(Trim(address), "javascript:") ? address : ""}) {
    std::string_view rest = script;
    while (!rest.empty()) {
      TakeUntil(rest, "'\"");
      std::string_view word = TakeUntil(rest, "'\"");
      word.remove_prefix(word.starts_with('#'));
      if (!word.empty()) ids->emplace(word);
    }
  }
}

// Reports whether the character is neither a letter nor a digit, such as an arrow, a pictograph or a symbol
// from an icon font.
bool IsSign(char32_t code) {
  constexpr std::pair<char32_t, char32_t> kSigns[] = {
      {0, '/'},         {':', '@'},         {'[', '`'},         {'{', 0xA9},        {0xAB, 0xB1},
      {0xB4, 0xB4},     {0xB6, 0xB8},       {0xBB, 0xBB},       {0xBF, 0xBF},       {0xD7, 0xD7},
      {0xF7, 0xF7},     {0x2000, 0x206F},   {0x20A0, 0x20CF},   {0x2190, 0x245F},   {0x2500, 0x2775},
      {0x2794, 0x2BFF}, {0x3000, 0x3004},   {0x3008, 0x3020},   {0xE000, 0xF8FF},   {0xFE00, 0xFE0F},
      {0xFFFD, 0xFFFD}, {0x1F000, 0x1F0FF}, {0x1F200, 0x1FAFF}, {0xF0000, 0x10FFFF}};
  return std::ranges::any_of(kSigns, [&](auto range) { return code >= range.first && code <= range.second; });
}

bool IsHeadingLinkSign(std::string_view text, bool isInHeading) {
  std::u32string signs;
  while (!text.empty()) {
    const char32_t code = platform::ReadDamagedUtf8Character(text);
    if (code <= ' ' || code == 0xA0) continue;
    if (!IsSign(code)) return false;
    signs += code;
  }
  constexpr const char32_t* kFootnotes = U"*\u2020\u2021";
  return signs == U"\u00B6" || signs == U"#" ||
         (isInHeading && !signs.empty() && signs.find_first_of(kFootnotes) == signs.npos);
}

using Parts = std::vector<MainContentDetector::Part>;

// Finds the symbols, such as "#", that generated pages use to link a heading to itself. Browsers show them
// only while the mouse is over the heading, so they are left out.
class HeadingLinkSigns {
 public:
  void Add(const Token& token, size_t number) {
    if (token.kind == Token::kText && isInLink_) {
      texts_.push_back(number);
      text_ += token.text;
    }
    hasContent_ |=
        token.element == kImage || (token.kind == Token::kText && !isInLink_ && CountWords(token.text));
    if (token.kind != Token::kStartTag && token.kind != Token::kEndTag) return;
    if (token.element != kAnchor && !IsHeading(token.element)) return;
    EndLink();
    if (token.element != kAnchor) {
      EndHeading();
      isInHeading_ = token.IsStart();
    } else if (token.IsStart()) {
      isInLink_ = Anchors::IsInDocument(token.SearchForAttr("href").value_or(""));
    }
  }
  void LeaveOut(Parts* parts) {
    EndLink();
    EndHeading();
    for (const size_t text : marks_) (*parts)[text] = MainContentDetector::kHidden;
  }

 private:
  void EndLink() {
    const bool isMark = isInLink_ && IsHeadingLinkSign(text_, isInHeading_);
    if (isMark) marks_.insert(marks_.end(), texts_.begin(), texts_.end());
    hasContent_ |= isInLink_ && !isMark;
    isInLink_ = false;
    texts_.clear();
    text_.clear();
  }
  // If a heading contains nothing except such a sign, the sign is the text of the heading and is kept.
  void EndHeading() {
    if (isInHeading_ && !hasContent_) marks_.resize(marksBefore_);
    marksBefore_ = marks_.size();
    isInHeading_ = hasContent_ = false;
  }

  bool isInHeading_ = false, isInLink_ = false;
  bool hasContent_ = false;  // whether the heading has any content except such signs
  std::vector<size_t> texts_, marks_;
  size_t marksBefore_ = 0;  // size of `marks_` before the current heading
  std::string text_;        // text of the current link
};

// Finds tables that only arrange the page, as in old pages. Such a table has no border, no caption and no
// header cells, and one of these conditions is true:
// - It contains other tables with at least half of its words.
// - It contains headings and more than half of the page's words.
// - It begins with the page's title, and one of its cells contains more than half of the page's words.
// The cells of these tables are imported one after the other as ordinary text. Otherwise, the page would
// become a single record without headings.
class LayoutTables {
 public:
  // `words` is the number of words on the page before the tag.
  void Add(const Token& tag, size_t number, size_t words) {
    if (tag.kind != Token::kStartTag && tag.kind != Token::kEndTag) return;
    const bool begins = tag.element == kTable && tag.IsStart(), ends = tag.element == kTable && !begins;
    if (begins && !open_.empty()) open_.back().holdsTable = true;
    if (begins) open_.push_back({.hasGrid = HasBorder(tag), .words = words, .row = {.words = words}});
    if (open_.empty()) return;
    Table& table = open_.back();
    table.row.holdsHeading |= IsHeading(tag.element);
    if (tag.element == kRow || tag.element == kCell || ends) table.EndCell(words);
    if (tag.element == kRow || ends) table.EndRow();
    table.hasGrid |= tag.element == kCaption || common::EqualIgnoringAsciiCase(tag.name, "th");
    if (begins || ends || tag.element == kRow || tag.element == kCell) table.tags.push_back(number);
    if (!ends) return;
    table.words = words - table.words;
    if (open_.size() > 1) open_[open_.size() - 2].innerWords += table.words;
    table.holdsTable &= table.innerWords * 2 >= table.words;
    // If a heading has a row of its own and other rows have several filled cells, it is the heading of a
    // list, not of the page.
    table.holdsHeading |= table.holdsLoneHeading && table.fullRows == 0;
    // If several rows have more than one filled cell, this is a list with a title, not a table for the layout
    // of the page. This is true even if one entry of the list is very long.
    table.beginsWithHeading &= table.fullRows == 1;
    if (!table.hasGrid && (table.holdsTable || table.holdsHeading || table.beginsWithHeading))
      tables_.push_back(std::move(table));
    open_.pop_back();
  }
  void Mark(size_t words, Parts* parts) const {
    for (const Table& table : tables_)
      if (table.holdsTable || (table.holdsHeading ? table.words : table.wordsOfCell) * 2 > words)
        for (const size_t tag : table.tags)
          if ((*parts)[tag] == MainContentDetector::kText) (*parts)[tag] = MainContentDetector::kLayout;
  }

 private:
  struct Row {
    // `words` is the number of words on the page up to the end of the row's last cell.
    size_t words = 0, filledCells = 0;
    bool holdsHeading = false;
  };
  struct Table {
    void EndCell(size_t wordsNow) {
      row.filledCells += wordsNow > row.words;
      wordsOfCell = std::max(wordsOfCell, wordsNow - row.words);
      row.words = wordsNow;
    }
    void EndRow() {
      const bool isFull = row.filledCells > 1;
      holdsHeading |= row.holdsHeading && isFull;
      holdsLoneHeading |= row.holdsHeading && !isFull;
      beginsWithHeading |= holdsLoneHeading && fullRows == 0;
      fullRows += isFull;
      row = {.words = row.words};
    }

    bool hasGrid, holdsTable = false, holdsHeading = false, holdsLoneHeading = false;
    bool beginsWithHeading = false;
    size_t fullRows = 0;
    // `wordsOfCell` is the number of words in the longest cell.
    size_t words, innerWords = 0, wordsOfCell = 0;
    Row row;
    std::vector<size_t> tags = {};
  };

  static bool HasBorder(const Token& table) {
    return table.HasAttr("border") && ReadNumber(table.SearchForAttr("border").value_or("1")) > 0;
  }

  std::vector<Table> open_, tables_;
};

// Leaves out hidden elements and controls. Some pages are hidden completely, except for a word such as
// "Loading", until a script has prepared them. The hidden text of these pages is kept.
void LeaveOutHidden(const std::vector<Range>& ranges, size_t words, Parts* parts) {
  // If there are more than ten times as many hidden words as visible words, the whole page is considered
  // hidden.
  constexpr size_t kWholePage = 10;
  size_t hidden = 0, end = 0;
  for (const Range& range : ranges) hidden += range.kind == Kind::kHidden ? range.words : 0;
  for (const Range& range : ranges) {
    const bool isHidden = range.kind == Kind::kHidden && hidden <= words * kWholePage;
    if (range.first < end || !(isHidden || range.kind == Kind::kControl)) continue;
    end = range.last;
    std::fill(parts->begin() + range.first + !isHidden, parts->begin() + end + isHidden,
              MainContentDetector::kHidden);
  }
}

// Leaves out menus, so that the pages of a large manual don't all repeat the menu of the whole manual.
// However, if more than half of the words are in menus, the page is a table of contents, and the menus are
// kept. If the page marks its main text, only the words and menus in the main text are counted, and menus
// outside the main text are always left out.
void LeaveOutMenus(const std::vector<Range>& ranges, size_t words, Parts* parts) {
  std::vector<const Range*> inText, aside;
  size_t mainWords = 0, mainEnd = 0, menuEnd = 0;
  for (const Range& range : ranges) {
    if ((*parts)[range.first] == MainContentDetector::kHidden) continue;
    if (range.kind == Kind::kMain && range.first >= mainEnd) {
      mainEnd = range.last;
      mainWords += range.words;
    }
    if (range.kind != Kind::kMenu || range.first < menuEnd) continue;
    menuEnd = range.last;
    (range.first < mainEnd ? inText : aside).push_back(&range);
  }
  if (mainWords == 0) {
    inText.insert(inText.end(), aside.begin(), aside.end());
    aside.clear();
  }
  size_t menuWords = 0;
  for (const Range* menu : inText) menuWords += menu->words;
  if (menuWords * 2 <= (mainWords ? mainWords : words))
    aside.insert(aside.end(), inText.begin(), inText.end());
  for (const Range* menu : aside)
    std::replace(parts->begin() + menu->first + 1, parts->begin() + menu->last, MainContentDetector::kText,
                 MainContentDetector::kMenu);
}

}  // namespace

std::vector<std::string> GetAnchorNames(const Token& tag) {
  std::vector<std::string> places;
  if (!tag.IsStart()) return places;
  if (auto id = tag.SearchForAttr("id")) places.push_back(std::move(*id));
  if (auto name = tag.element == kAnchor ? tag.SearchForAttr("name") : std::nullopt)
    places.push_back(std::move(*name));
  return places;
}

std::string_view MainContentDetector::GetAddedText(size_t tokenIndex) const {
  const auto found = addedTexts_.find(tokenIndex);
  return found == addedTexts_.end() ? std::string_view() : found->second;
}

std::string_view MainContentDetector::GetTabName(size_t tokenIndex) const {
  const auto found = tabNames_.find(tokenIndex);
  return found == tabNames_.end() ? std::string_view() : found->second;
}

bool MainContentDetector::HasLayout() const {
  return std::ranges::find(parts_, kLayout) != parts_.end();
}

MainContentDetector::MainContentDetector(std::string_view page) {
  Elements elements;
  LayoutTables tables;
  HeadingLinkSigns marks;
  MathmlToTextConverter formulas;
  TabPanelNameFinder tabs;
  // IDs of hidden elements that are shown when the user clicks a button or link.
  std::unordered_set<std::string> opened;
  VisibleTokens tokens(page);
  size_t count = 0;
  for (; const Token* token = tokens.Next(); ++count) {
    elements.Add(*token, count);
    tables.Add(*token, count, elements.CountAllWords());
    marks.Add(*token, count);
    formulas.Add(*token, count);
    tabs.Add(*token, count);
    for (const std::string& name : GetAnchorNames(*token))
      anchorChecksums_.insert(ComputeTextChecksum(NormalizeAnchorName(name)));
    for (const char* name : {"href", "src"})
      if (auto reference = token->SearchForAttr(name); reference && Url::IsRootRelative(*reference))
        rootReferences_.insert(std::move(*reference));
    FindOpened(*token, &opened);
  }
  parts_.resize(count);
  std::vector<Range> ranges = elements.TakeRanges();
  size_t words = elements.CountAllWords();
  for (Range& range : ranges) {
    if (!range.isAnswer && !opened.contains(range.id)) continue;
    words += range.kind == Kind::kHidden ? range.words : 0;
    range.kind = range.shown;
  }
  std::erase_if(ranges, [](const Range& range) { return range.kind == Kind::kOther; });
  LeaveOutHidden(ranges, words, &parts_);
  LeaveOutMenus(ranges, words, &parts_);
  tables.Mark(elements.CountAllWords(), &parts_);
  marks.LeaveOut(&parts_);
  tabNames_ = tabs.NamePanels(&parts_);
  for (const size_t blank : formulas.GetNeedlessBlanks()) parts_[blank] = kHidden;
  addedTexts_ = formulas.TakeSigns();
}

}  // namespace html
