#include "filters/html/reading/survey.h"

#include <algorithm>
#include <optional>
#include <unordered_map>

#include "filters/html/reading/anchors.h"
#include "filters/html/syntax/characters.h"
#include "filters/html/text/values.h"
#include "platform/damaged_utf8.h"

namespace html {
namespace {

using enum Element;

enum class Kind : uint8_t { kOther, kTitle, kMain, kMenu, kHidden, kControl };

// An element that the page has ended itself. One without its end tag hides nothing, or text might be lost.
struct Range {
  Kind kind;
  size_t first, last;  // its tags
  size_t words;        // without those of the title and of what is hidden
  std::string id;
  Kind shown;  // its kind once a click has opened it
};

bool HasWord(const std::optional<std::string>& list, std::string_view word) {
  std::string_view rest = list ? *list : std::string_view();
  while (!rest.empty())
    if (common::EqualIgnoringCase(TakeUntil(rest, kWhiteSpace), word)) return true;
  return false;
}

// Hidden rows are text all the same: manuals fold their long lists row by row.
bool IsRow(const Token& tag) {
  return tag.element == kRow || common::EqualIgnoringCase(tag.name, "tbody");
}

bool IsHidden(const Token& tag) {
  if (IsRow(tag)) return false;
  if (HasWord(tag.SearchForAttr("role"), "tabpanel")) return false;  // until its tab is clicked
  if (tag.HasAttr("hidden")) return !HasWord(tag.SearchForAttr("hidden"), "until-found");
  std::string style = common::ToAsciiLower(tag.SearchForAttr("style").value_or(""));
  std::erase_if(style, IsWhiteSpace);
  return style.find("display:none") != style.npos;
}

Kind KindOf(const Token& tag, bool isShown = false) {
  const auto isNamed = [&](auto... names) { return (common::EqualIgnoringCase(tag.name, names) || ...); };
  if (tag.element == kTitle) return Kind::kTitle;
  if (tag.element == kBody || isNamed("html")) return Kind::kOther;  // scripts show them
  if (!isShown && IsHidden(tag)) return Kind::kHidden;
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
  constexpr char kFirstWithoutBlanks = '\xE3';  // of Chinese, Japanese and Korean: each character is one
  size_t words = 0;
  bool isInWord = false;
  for (const char c : text) {
    const bool isBlank = c == ' ' || IsControl(c);
    words += !isBlank && (!isInWord || static_cast<uint8_t>(c) >= static_cast<uint8_t>(kFirstWithoutBlanks));
    isInWord = !isBlank;
  }
  return words;
}

// Finds which end tag belongs to which start tag.
class Elements {
 public:
  void Add(const Token& token, size_t number) {
    if (token.kind == Token::kText) words_ += CountWords(token.text);
    if (token.kind == Token::kStartTag) Begin(token, number);
    if (token.kind == Token::kEndTag) End(token, number);
  }
  size_t CountAllWords() const { return words_; }
  // In the order of their starts.
  std::vector<Range> TakeRanges() {
    std::ranges::sort(ranges_, {}, &Range::first);
    return std::move(ranges_);
  }

 private:
  using Name = std::pair<const std::string, size_t>;  // with the number of open elements that have it
  struct Open {
    Name* name;
    Element element;
    bool isInHeading;
    Range range;
  };

  Name* FindName(const Token& tag) { return &*names_.try_emplace(common::ToAsciiLower(tag.name)).first; }

  void Begin(const Token& tag, size_t number) {
    while (EndsParagraph(tag.element) && !open_.empty() && open_.back().element == kParagraph) Pop();
    Kind kind = KindOf(tag);
    if (tag.content == Content::kNone) {
      if (kind == Kind::kHidden) ranges_.push_back({kind, number, number, 0, {}, Kind::kOther});
      return;
    }
    // KaTeX writes each formula as one, and behind it once more as it looks.
    if (formulaEnd_ && number == formulaEnd_ + 2 && HasWord(tag.SearchForAttr("class"), "katex-html"))
      kind = Kind::kControl;
    // Headings that open what stands below them are buttons.
    const bool isInHeading = (!open_.empty() && open_.back().isInHeading) || IsHeading(tag.element) ||
                             common::EqualIgnoringCase(tag.name, "summary");
    if (kind == Kind::kControl && tag.element == kControl && isInHeading) kind = Kind::kOther;
    std::string id = kind == Kind::kHidden ? tag.SearchForAttr("id").value_or("") : "";
    const Kind shown = kind == Kind::kHidden ? KindOf(tag, true) : kind;
    open_.push_back(
        {FindName(tag), tag.element, isInHeading, {kind, number, 0, words_, std::move(id), shown}});
    ++open_.back().name->second;
  }

  void End(const Token& tag, size_t number) {
    if (common::EqualIgnoringCase(tag.name, "math")) formulaEnd_ = number;
    const Name* const name = FindName(tag);
    if (name->second == 0) return;
    while (open_.back().name != name) Pop();
    Range range = std::move(open_.back().range);
    Pop();
    if (range.kind == Kind::kOther) return;
    range.last = number;
    const size_t before = std::exchange(range.words, words_ - range.words);
    if (range.kind != Kind::kMain && range.kind != Kind::kMenu) words_ = before;
    ranges_.push_back(std::move(range));
  }

  void Pop() {
    --open_.back().name->second;
    open_.pop_back();
  }

  std::unordered_map<std::string, size_t> names_;
  std::vector<Open> open_;
  std::vector<Range> ranges_;
  size_t words_ = 0, formulaEnd_ = 0;
};

// What a click on the tag opens: the IDs in `aria-controls`, and any quoted word of its script.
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

// Neither letter nor digit, such as an arrow, a picture, or what stands for one in a font of icons.
bool IsSign(char32_t code) {
  constexpr std::pair<char32_t, char32_t> kSigns[] = {
      {0, '/'},         {':', '@'},         {'[', '`'},         {'{', 0xA9},        {0xAB, 0xB1},
      {0xB4, 0xB4},     {0xB6, 0xB8},       {0xBB, 0xBB},       {0xBF, 0xBF},       {0xD7, 0xD7},
      {0xF7, 0xF7},     {0x2000, 0x206F},   {0x20A0, 0x20CF},   {0x2190, 0x245F},   {0x2500, 0x2775},
      {0x2794, 0x2BFF}, {0x3000, 0x3004},   {0x3008, 0x3020},   {0xE000, 0xF8FF},   {0xFE00, 0xFE0F},
      {0xFFFD, 0xFFFD}, {0x1F000, 0x1F0FF}, {0x1F200, 0x1FAFF}, {0xF0000, 0x10FFFF}};
  return std::ranges::any_of(kSigns, [&](auto range) { return code >= range.first && code <= range.second; });
}

bool IsPlaceMark(std::string_view text, bool isInHeading) {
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

using Parts = std::vector<PageSurvey::Part>;

// What generators put beside a heading as a link to itself. Browsers show it only below the mouse.
class PlaceMarks {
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
    for (const size_t text : marks_) (*parts)[text] = PageSurvey::kHidden;
  }

 private:
  void EndLink() {
    const bool isMark = isInLink_ && IsPlaceMark(text_, isInHeading_);
    if (isMark) marks_.insert(marks_.end(), texts_.begin(), texts_.end());
    hasContent_ |= isInLink_ && !isMark;
    isInLink_ = false;
    texts_.clear();
    text_.clear();
  }
  // In a heading that has nothing but signs, what looks like a mark is its text.
  void EndHeading() {
    if (isInHeading_ && !hasContent_) marks_.resize(marksBefore_);
    marksBefore_ = marks_.size();
    isInHeading_ = hasContent_ = false;
  }

  bool isInHeading_ = false, isInLink_ = false;
  bool hasContent_ = false;  // the heading, beside marks
  std::vector<size_t> texts_, marks_;
  size_t marksBefore_ = 0;  // the heading
  std::string text_;        // of the link
};

// Old pages are arranged by tables without borders, which hold little but other tables, or headings and most
// of the words, or below the page's title a cell with most of them. Their cells come one behind the other, or
// the page would be one record without headings.
class LayoutTables {
 public:
  // `words`: how many have come before.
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
    table.hasGrid |= tag.element == kCaption || common::EqualIgnoringCase(tag.name, "th");
    if (begins || ends || tag.element == kRow || tag.element == kCell) table.tags.push_back(number);
    if (!ends) return;
    table.words = words - table.words;
    if (open_.size() > 1) open_[open_.size() - 2].innerWords += table.words;
    table.holdsTable &= table.innerWords * 2 >= table.words;
    // A heading between full rows is that of their list, and not the page's.
    table.holdsHeading |= table.holdsLoneHeading && table.fullRows == 0;
    // A title above several full rows is that of a list, whose entries may be long.
    table.beginsWithHeading &= table.fullRows == 1;
    if (!table.hasGrid && (table.holdsTable || table.holdsHeading || table.beginsWithHeading))
      tables_.push_back(std::move(table));
    open_.pop_back();
  }
  void Mark(size_t words, Parts* parts) const {
    for (const Table& table : tables_)
      if (table.holdsTable || (table.holdsHeading ? table.words : table.wordsOfCell) * 2 > words)
        for (const size_t tag : table.tags)
          if ((*parts)[tag] == PageSurvey::kText) (*parts)[tag] = PageSurvey::kLayout;
  }

 private:
  struct Row {
    size_t words = 0, filledCells = 0;  // the words up to its last cell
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
    size_t words, innerWords = 0, wordsOfCell = 0;  // the last: of the longest
    Row row;
    std::vector<size_t> tags = {};
  };

  static bool HasBorder(const Token& table) {
    return table.HasAttr("border") && ReadNumber(table.SearchForAttr("border").value_or("1")) > 0;
  }

  std::vector<Table> open_, tables_;
};

// Some pages are hidden as a whole, but for a word such as "Loading", until a script has prepared them.
void LeaveOutHidden(const std::vector<Range>& ranges, size_t words, Parts* parts) {
  constexpr size_t kWholePage = 10;  // times as many words as are shown
  size_t hidden = 0, end = 0;
  for (const Range& range : ranges) hidden += range.kind == Kind::kHidden ? range.words : 0;
  for (const Range& range : ranges) {
    const bool isHidden = range.kind == Kind::kHidden && hidden <= words * kWholePage;
    if (range.first < end || !(isHidden || range.kind == Kind::kControl)) continue;
    end = range.last;
    std::fill(parts->begin() + range.first + !isHidden, parts->begin() + end + isHidden, PageSurvey::kHidden);
  }
}

// Those that hold most of the words are a table of contents. Where a page tells its main text from the rest,
// only that counts, or the menu of a large manual would come with each short page.
void LeaveOutMenus(const std::vector<Range>& ranges, size_t words, Parts* parts) {
  std::vector<const Range*> inText, aside;
  size_t mainWords = 0, mainEnd = 0, menuEnd = 0;
  for (const Range& range : ranges) {
    if ((*parts)[range.first] == PageSurvey::kHidden) continue;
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
    std::replace(parts->begin() + menu->first + 1, parts->begin() + menu->last, PageSurvey::kText,
                 PageSurvey::kMenu);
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

bool PageSurvey::HasLayout() const {
  return std::ranges::find(parts_, kLayout) != parts_.end();
}

PageSurvey::PageSurvey(std::string_view page) {
  Elements elements;
  LayoutTables tables;
  PlaceMarks marks;
  std::unordered_set<std::string> opened;  // by buttons and the like: text that is hidden until then
  VisibleTokens tokens(page);
  size_t count = 0;
  for (; const Token* token = tokens.Next(); ++count) {
    elements.Add(*token, count);
    tables.Add(*token, count, elements.CountAllWords());
    marks.Add(*token, count);
    for (const std::string& name : GetAnchorNames(*token))
      anchorChecksums_.insert(ComputeChecksum(NormalizeAnchorName(name)));
    for (const char* name : {"href", "src"})
      if (auto reference = token->SearchForAttr(name); reference && Url::IsRootRelative(*reference))
        rootReferences_.insert(std::move(*reference));
    FindOpened(*token, &opened);
  }
  parts_.resize(count);
  std::vector<Range> ranges = elements.TakeRanges();
  for (Range& range : ranges)
    if (opened.contains(range.id)) range.kind = range.shown;
  std::erase_if(ranges, [](const Range& range) { return range.kind == Kind::kOther; });
  LeaveOutHidden(ranges, elements.CountAllWords(), &parts_);
  LeaveOutMenus(ranges, elements.CountAllWords(), &parts_);
  tables.Mark(elements.CountAllWords(), &parts_);
  marks.LeaveOut(&parts_);
}

}  // namespace html
