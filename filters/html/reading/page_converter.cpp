#include "filters/html/reading/page_converter.h"

#include "filters/html/html.enu.h"
#include "filters/html/syntax/character_classes.h"
#include "filters/html/syntax/page_encoding.h"
#include "filters/html/text/attribute_values.h"
#include "filters/html/web/content_types.h"
#include "filters/kit/character_and_paragraph_formats.h"
#include "platform/code_page.h"

namespace html {
namespace {

using enum Element;

constexpr char kBullet[] = "\x95";
// Maximum number of tokens between two progress reports. The user can cancel only during a report, so a very
// long paragraph needs several reports.
constexpr size_t kTokensBetweenReports = 64;

// If a page has no title, its first heading is used as the title.
struct FirstHeading {
  std::string text;  // empty if the page has no heading
  // If the page begins with this heading, its number among all headings, counted from 1. Otherwise 0.
  size_t number = 0;
};

// Finds the heading that becomes the page's title. Returns nullopt if the page has a title of its own.
std::optional<FirstHeading> FindHeading(std::string_view page, const MainContentDetector& survey) {
  VisibleTokens tokens(page);
  FirstHeading first;
  std::string text;
  Element open = kUnknown;
  size_t count = 0;
  bool isAfterContent = false;
  const auto end = [&] {
    const bool hasWords = !std::ranges::all_of(text, SeparatesWords);
    if (open != kTitle && hasWords && first.text.empty()) first = {text, isAfterContent ? 0 : count};
    text.clear();
    return std::exchange(open, kUnknown) == kTitle && hasWords;
  };
  for (size_t number = 0; const Token* token = tokens.Next(); ++number) {
    if (survey.GetPart(number) != MainContentDetector::kText) continue;
    if (token->kind == Token::kText) {
      if (open == kUnknown)
        isAfterContent |= !std::ranges::all_of(token->text, SeparatesWords);
      else
        text += token->text;
    } else if (token->kind != Token::kStyleRule && (token->element == kTitle || IsHeading(token->element))) {
      if (end()) return std::nullopt;
      if (token->IsStart()) open = token->element;
      count += token->IsStart() && open != kTitle;
    } else {
      isAfterContent |= token->element == kTable || token->element == kImage;
    }
  }
  return end() ? std::nullopt : std::optional(first);
}

// Reports whether the tag begins program code from Doxygen. Slides made with reveal.js use the same class for
// text that appears after a click. `next` is the markup after the tag.
bool IsDoxygenCode(const Token& tag, std::string_view next) {
  if (!tag.IsStart() || !HasWord(tag.SearchForAttr("class"), "fragment")) return false;
  Tokenizer tokens(next);
  const Token* first = tokens.Next();
  if (first && first->kind == Token::kText && std::ranges::all_of(first->text, SeparatesWords))
    first = tokens.Next();
  if (!first || !first->IsStart()) return false;
  const std::optional<std::string> name = first->SearchForAttr("class");
  return first->element == kPre || HasWord(name, "line") || HasWord(name, "foldopen");
}

}  // namespace

std::set<std::string_view> FindLevels(const ReaderOptions& options, std::string_view page,
                                      const MainContentDetector& survey) {
  std::set<std::string_view> levels;
  size_t titleHeading = 0;
  if (options.addTitle) {
    levels.insert(kTitleLevel);
    titleHeading = FindHeading(page, survey).value_or(FirstHeading()).number;
  }
  VisibleTokens tokens(page);
  size_t openTables = 0, headingCount = 0;
  for (size_t number = 0; const Token* token = tokens.Next(); ++number) {
    if (survey.GetPart(number) != MainContentDetector::kText || token->kind == Token::kText ||
        token->kind == Token::kStyleRule)
      continue;
    if (token->element == kTable && (token->IsStart() || openTables > 0))
      openTables += token->IsStart() ? 1 : -1;
    if (IsHeading(token->element) && token->IsStart() && ++headingCount != titleHeading && openTables == 0)
      levels.insert(kHeadingLevels[int(token->element) - int(kH1)]);
  }
  return levels;
}

PageConverter::PageConverter(Run& run, const CUrl& document, PagePrescan& scan, std::string_view text)
    : run_(run),
      flow_(run.flow),
      document_(document),
      scan_(scan),
      anchors_(scan.anchors),
      survey_(scan.survey),
      text_(text),
      tokens_(text),
      formats_(flow_, run.options.fixedFont),
      tables_(flow_, formats_),
      maps_(text, scan.anchors) {}

void PageConverter::Read() {
  if (run_.options.addTitle) AddMissingTitle();
  for (size_t& number = tokenNumber_; const Token* token = tokens_.Next(); ++number) {
    run_.status.SetPosition(tokens_.GetPosition(), text_.size());
    if ((number + 1) % kTokensBetweenReports == 0) run_.status.StatusUpdate();
    const MainContentDetector::Part part = survey_.GetPart(number);
    if (const std::string_view added = survey_.GetAddedText(number);
        !added.empty() && part == MainContentDetector::kText)
      HandleText(added);
    if (part != MainContentDetector::kText) {
      SkipTag(*token, part);
    } else if (token->kind == Token::kText) {
      HandleText(token->text);
      if (std::exchange(isLineNumber_, false)) HandleText(" ");
    } else if (token->kind == Token::kStyleRule) {
      formats_.AddStyle(token->text);
    } else {
      AddAnchors(*token);
      CheckSkippedDrawing(*token);
      // If tables are used for the layout of the page, the background of BODY is behind these tables, not
      // behind the text. Therefore, all formats of BODY are ignored.
      if (token->element != kBody || !survey_.HasLayout()) formats_.HandleTag(*token);
      // A heading in a table can't have a level, so it becomes bold text.
      if (IsHeading(token->element) && tables_.GetDepth() > 0)
        formats_.HandleTag({.kind = token->kind, .element = kBold});
      HandleTag(*token);
      if (const std::string_view name = survey_.GetTabName(number); !name.empty()) WriteTabName(name);
    }
  }
  EndDrawing(text_.size());
  if (!scan_.redirectTarget.empty()) AddPlainLink(scan_.redirectTarget);
}

void PageConverter::AddRemainingAnchors() {
  while (const Token* token = tokens_.Next()) AddAnchors(*token);
}

void PageConverter::AddAnchors(const Token& tag) {
  for (const std::string& name : GetAnchorNames(tag)) anchors_.AddAnchor(name);
}

// Remembers whether a skipped drawing before this tag contains text, as diagrams do.
void PageConverter::CheckSkippedDrawing(const Token& tag) {
  EndDrawing(static_cast<size_t>(tag.text.data() - text_.data()));
  if (tag.IsStart() && common::EqualIgnoringAsciiCase(tag.name, "svg")) drawingStart_ = tokens_.GetPosition();
}

void PageConverter::EndDrawing(size_t end) {
  if (drawingStart_)
    hasDrawnText_ |= text_.substr(*drawingStart_, end - *drawingStart_).find("<text") != text_.npos;
  drawingStart_.reset();
}

void PageConverter::SkipTag(const Token& tag, MainContentDetector::Part part) {
  AddAnchors(tag);
  if (part == MainContentDetector::kLayout) flow_.BreakRecord();
  if (tag.element == kFrame && part == MainContentDetector::kMenu) HandleFrame(tag);
}

void PageConverter::Close() {
  while (tables_.GetDepth() > 0) tables_.EndTable();
}

// ---- Text

void PageConverter::HandleText(std::string_view text) {
  if (isInTitle_ && !run_.options.addTitle) return;
  if (!std::ranges::all_of(text, SeparatesWords)) lastPicture_ = {};
  const std::string symbols = formats_.ConvertSymbols(text);
  if (!symbols.empty()) text = symbols;
  const bool isAscii = std::ranges::all_of(text, IsAscii);
  if (std::ranges::all_of(isAscii ? text : ToInfobaseText(text), SeparatesWords) && tables_.IsBetweenCells())
    return;
  tables_.EnsureCell();
  if (!isAscii)
    WriteForeignText(text);
  else if (isRawText_)
    WriteRawText(text);
  else
    WriteWords(text);
}

// Characters that Windows-1252 lacks are written in a font with a suitable character set, or as superscripts
// or subscripts. Blanks between words in another font are written in the same font.
void PageConverter::WriteForeignText(std::string_view text) {
  uint8_t set = 0;
  std::string piece;
  const auto write = [&] {
    formats_.UseCharacterSet(set);
    if (isRawText_)
      WriteRawText(piece);
    else
      WriteWords(piece);
    piece.clear();
  };
  while (!text.empty()) {
    const std::string_view before = text;
    const std::optional<char32_t> code = platform::ReadUtf8Character(text);
    const std::optional<flt::ForeignCharacter> foreign = flt::FltFindForeignCharacter(code.value_or(0), set);
    if (const uint8_t needed = flt::FltNextCharacterSet(code.value_or(0), foreign, set); needed != set) {
      if (!piece.empty()) write();
      set = needed;
    }
    if (foreign)
      piece += foreign->byte;
    else if (!code)
      piece += before.substr(0, before.size() - text.size());
    else if (!platform::AppendTransliterated(*code, &piece, flow_.GetPreviousCharacter()))
      piece += '?', ++replacedCount_;
  }
  write();
  formats_.UseCharacterSet(0);
}

void PageConverter::WriteWords(std::string_view text) {
  pendingText_.clear();
  bool isAfterBlank = false;
  for (const char c : text) {
    if (SeparatesWords(c)) {
      isAfterBlank = true;
      continue;
    }
    if (std::exchange(isAfterBlank, false)) {
      if (pendingText_.empty())
        flow_.AddSpace();
      else
        pendingText_.push_back(' ');
    }
    pendingText_ += c;
  }
  flow_.Text(pendingText_);
  if (isAfterBlank) flow_.AddSpace();
}

void PageConverter::WriteRawText(std::string_view text) {
  while (true) {
    const auto control = std::ranges::find_if(text, IsControl);
    flow_.Text({text.begin(), control});
    if (control == text.end()) return;
    text = {control + 1, text.end()};
    if (*control == '\t') flow_.AddTab();
    if (*control == '\n' || (*control == '\r' && !text.starts_with('\n'))) flow_.EndLineIfTextFollows();
  }
}

// ---- Elements. Their character formats have already been applied.

void PageConverter::HandleTag(const Token& tag) {
  switch (tag.element) {
    case kUnknown:
      return HandleUnknown(tag);
    case kTitle:
      return HandleTitle(tag);
    case kFrame:
      return HandleFrame(tag);
    case kList:
    case kOrderedList:
      return HandleList(tag);
    case kItem:
      return HandleListItem(tag);
    case kTable:
    case kCaption:
    case kRow:
    case kCell:
      return HandleTable(tag);
    case kAnchor:
      return HandleAnchor(tag);
    case kImage:
      return HandleImage(tag);
    case kSuppressed:
      return HandleObject(tag);
    case kQuote:
      return HandleQuote(tag);
    case kMeta:
      return HandleUnknown(tag);
    case kBase:
    case kMap:
    case kArea:
      return;
    case kSpan:
      // In a browser, only the style separates line numbers from the code. Here, a blank is added after each
      // number instead.
      isLineNumber_ = tag.IsStart() && tag.SearchForAttr("class").value_or("").starts_with("lineno");
      return;
    case kTab:
      tables_.EnsureCell();
      return flow_.AddTab();
    case kControl:
      return flow_.AddSpace();
    default:
      return HandleBlock(tag);
  }
}

void PageConverter::HandleBlock(const Token& tag) {
  if (IsHeading(tag.element)) {
    const bool isTitle = tag.IsStart() && titleHeading_ > 0 && --titleHeading_ == 0;
    flow_.AddSpaceAbove(tag.IsStart() ? kHeadingGap : kParagraphGap);
    if (!tag.IsStart()) return flow_.EndHeading();
    BeginParagraph(tag, isTitle ? kTitleLevel : kHeadingLevels[int(tag.element) - int(kH1)]);
    if (isTitle) AddSourceNote();
    return;
  }
  switch (tag.element) {
    case kParagraph:
      if (flow_.IsAfterBullet()) return;
      flow_.AddSpaceAbove(kParagraphGap);
      return BeginParagraph(tag, nullptr);
    case kDiv:
      if (codeDepth_ > 0 || IsDoxygenCode(tag, text_.substr(tokens_.GetPosition()))) return HandleCode(tag);
      [[fallthrough]];
    case kBlock:
      if (flow_.LineHasContent()) flow_.BreakParagraph();
      return;
    case kCenter:
      if (tag.IsStart())
        flow_.PersistentParagraphFormat().setAlign(kCentered);
      else
        flow_.PersistentParagraphFormat().mask &= ~TAVPARA_ALIGNMENT;
      return flow_.BreakRecord();
    case kAddress:
    case kFixedBlock:
    case kSmallFixedBlock:
      return flow_.BreakRecord();
    case kPre:
      return HandlePre(tag);
    case kTerm:
      flow_.BreakRecord();
      flow_.ParagraphFormat().setFirstIndent(-kListIndent);
      return flow_.SetParagraphStyle(kDefinitionStyle);
    case kDescription:
      return HandleDescription();
    case kBreak:
      if (!tables_.IsBetweenCells()) flow_.EndLine();
      return;
    case kRule:
      if (tag.IsStart()) tables_.HandleHorzRule(tag);
      return;
    default:
      return;
  }
}

void PageConverter::BeginParagraph(const Token& tag, const char* level) {
  flow_.BreakRecord(level);
  if (const auto justification = ReadJustification(tag.SearchForAttr("align")))
    flow_.ParagraphFormat().setAlign(*justification);
}

// Adds a title to a page without one. Otherwise, the page would be missing from the table of contents, or
// would appear there as a part of the previous page.
void PageConverter::AddMissingTitle() {
  const std::optional<FirstHeading> heading = FindHeading(text_, survey_);
  if (!heading) return;
  titleHeading_ = heading->number;
  if (titleHeading_ == 0) {
    const std::string file = document_.address.GetLastSegment();
    HandleTitle({.kind = Token::kStartTag, .element = kTitle});
    HandleText(!heading->text.empty() ? heading->text : !file.empty() ? file : document_.address.Text());
    HandleTitle({.kind = Token::kEndTag, .element = kTitle});
  }
  hasGivenTitle_ = true;
}

void PageConverter::WriteTabName(std::string_view name) {
  flow_.AddSpaceAbove(kParagraphGap);
  flow_.BreakRecord();
  formats_.HandleTag({.kind = Token::kStartTag, .element = kBold});
  HandleText(name);
  formats_.HandleTag({.kind = Token::kEndTag, .element = kBold});
  flow_.BreakParagraph();
}

void PageConverter::HandleTitle(const Token& tag) {
  if (hasGivenTitle_) return;
  const ReaderOptions& options = run_.options;
  isInTitle_ = tag.IsStart();
  if (options.addTitle) {
    flow_.AddSpaceAbove(isInTitle_ ? kHeadingGap : kParagraphGap);
    if (isInTitle_)
      flow_.BreakRecord(kTitleLevel);
    else
      flow_.EndHeading();
    if (isInTitle_)
      formats_.PushFontSize(options.titleSize);
    else
      formats_.Pop();
  }
  if (isInTitle_) AddSourceNote();
}

void PageConverter::AddSourceNote() {
  if (!run_.options.urlNote || tables_.GetDepth() > 1 || std::exchange(hasNote_, true)) return;
  tables_.EnsureCell();
  AddUrlNote(run_.out, flow_, document_);
}

// Preformatted text doesn't begin a new record, but its first line begins a new paragraph.
void PageConverter::HandlePre(const Token& tag) {
  if (std::exchange(isRawText_, tag.IsStart()) == tag.IsStart()) return;
  formats_.SetPreformatted(isRawText_);
  flow_.AddSpaceAbove(kParagraphGap);
  if (!isRawText_) return flow_.BreakRecord();
  if (flow_.LineHasContent()) flow_.BreakParagraph();
}

// Handles the DIV elements of program code from Doxygen, which writes <div class="fragment"> instead of PRE,
// and another DIV element for each line.
void PageConverter::HandleCode(const Token& tag) {
  if (tag.IsStart() && ++codeDepth_ == 1) {
    formats_.SetPreformatted(true);
    flow_.AddSpaceAbove(kParagraphGap);
    if (flow_.LineHasContent()) flow_.BreakParagraph();
  } else if (!tag.IsStart() && --codeDepth_ == 0) {
    formats_.SetPreformatted(false);
    flow_.AddSpaceAbove(kParagraphGap);
    flow_.BreakRecord();
  } else if (!tag.IsStart() && codeDepth_ == 1) {
    flow_.EndLineIfTextFollows();
  }
  isRawText_ = codeDepth_ > 1;
}

void PageConverter::HandleList(const Token& tag) {
  std::vector<LIST_INFO>& lists = lists_.back();
  if (lists.size() <= (tag.IsStart() ? 0 : 1)) flow_.AddSpaceAbove(kParagraphGap);
  if (tag.IsStart()) {
    if (flow_.LineHasContent() || flow_.IsAfterBullet()) flow_.BreakParagraph();
    LIST_INFO& list = lists.emplace_back();
    if (tag.element == kOrderedList) {
      const auto reversed = scan_.reversedLists.find(tokenNumber_);
      const bool isReversed = reversed != scan_.reversedLists.end();
      const std::string first = std::to_string(isReversed ? reversed->second : 1);
      list.next = std::max(ReadNumber(tag.SearchForAttr("start").value_or(first)), 0);
      list.step = isReversed ? -1 : 1;
      list.numbering = ReadNumbering(tag).value_or(list.numbering);
    }
  } else {
    if (!lists.empty()) lists.pop_back();
    flow_.EndListItem();
    flow_.BreakRecord();
  }
  flow_.SetListDepth(lists.size());
}

void PageConverter::HandleListItem(const Token& tag) {
  flow_.EndListItem();
  if (!tag.IsStart()) return;
  tables_.EnsureCell();
  if (lists_.back().empty() || !lists_.back().back().next) return flow_.BeginListItem(kBullet);
  LIST_INFO& list = lists_.back().back();
  if (tag.HasAttr("value")) list.next = std::max(ReadNumber(tag.SearchForAttr("value").value_or("")), 1);
  flow_.BeginListItem(FormatItemNumber(*list.next, ReadNumbering(tag).value_or(list.numbering)));
  *list.next += list.step;
}

// In a definition list, a description begins on a new line in the same paragraph as its term, and is
// indented. If the end tag of the term has already begun a new paragraph, the description begins there,
// without an empty line.
void PageConverter::HandleDescription() {
  if (flow_.LineHasContent()) return flow_.BreakLine();
  flow_.ParagraphFormat().setFirstIndent(0);
}

void PageConverter::HandleTable(const Token& tag) {
  if (tag.element == kTable) {
    if (tag.IsStart())
      tables_.BeginTable(tag);
    else
      tables_.EndTable();
    lists_.resize(tables_.GetDepth() + 1);
    return flow_.SetListDepth(lists_.back().size());
  }
  if (tag.element == kCaption || (tag.element == kRow && tag.IsStart())) tables_.EndRow();
  if (tag.element != kRow && tag.IsStart()) tables_.BeginCell(tag);
}

void PageConverter::HandleAnchor(const Token& tag) {
  flow_.EndLink();
  if (!tag.IsStart()) return;
  const auto reference = tag.SearchForAttr("href");
  if (!reference || !(run_.options.followLinks || Anchors::IsInDocument(*reference))) return;
  if (std::optional<Link> link = anchors_.ResolveLink(*reference)) flow_.BeginLink(std::move(*link));
}

void PageConverter::HandleImage(const Token& tag) {
  if (!tag.IsStart()) return;
  const PictureUrls picture = FindPictureUrls(tag), before = std::exchange(lastPicture_, picture);
  // For browsers without scripts, the same picture is often repeated in a NOSCRIPT element.
  const auto isInPictureBefore = [&](const std::string& one) { return before.addresses.contains(one); };
  if (before.isLoadedLater != picture.isLoadedLater &&
      std::ranges::any_of(picture.addresses, isInPictureBefore)) {
    lastPicture_ = {};
    return;
  }
  if (!WritePicture(tag, picture.address) && !WritePicture(tag, picture.placeholder))
    WriteAlternativeText(tag.SearchForAttr("alt").value_or(""));
}

bool PageConverter::WritePicture(const Token& tag, const std::string& reference) {
  const auto address = run_.options.inlineImages ? anchors_.FindPicture(reference) : std::nullopt;
  if (!address) return false;
  const PictureSize own = run_.objects.GetPictureSize(*address), size = ReadPictureSize(tag, own);
  const auto useMap = tag.SearchForAttr("usemap");
  const auto areas = useMap ? maps_.Find(*useMap, size) : std::nullopt;
  const auto object = run_.objects.DefineInlinePicture(*address, areas);
  if (!object) return false;
  if (areas) flow_.EndLink();
  tables_.EnsureCell();
  flow_.Picture(*object, own, run_.objects.IsPhoto(*address) ? LimitPhotoSize(size, own) : size);
  return true;
}

void PageConverter::WriteAlternativeText(std::string_view text) {
  if (Trim(text).empty()) return;
  tables_.EnsureCell();
  WriteWords('[' + ToInfobaseText(Trim(text)) + ']');
}

// Writes the text inside the element of a picture, such as "Floor plan" in <object data=plan.svg>Floor
// plan</object>. A browser displays it only if it can't display the picture.
void PageConverter::HandleObject(const Token& tag) {
  if (!tokens_.IsAtSkippedContent() || !common::EqualIgnoringAsciiCase(tag.name, "object")) return;
  const std::optional<Url> picture = document_.address.Resolve(tag.SearchForAttr("data").value_or(""));
  if (!IsImageType(tag.SearchForAttr("type").value_or("")) &&
      !(picture && IsImageType(SwagContentTypeFromUrl(*picture))))
    return;
  std::string words;
  Tokenizer content(text_.substr(tokens_.GetPosition()));
  for (size_t depth = 1; const Token* token = content.Next();) {
    if (token->element == kSuppressed && (depth += token->IsStart() ? 1 : -1) == 0) break;
    if (token->kind == Token::kText) words += token->text;
    if (token->element == kImage) words += token->SearchForAttr("alt").value_or("");
  }
  WriteAlternativeText(words);
}

void PageConverter::HandleQuote(const Token& tag) {
  if (!tag.IsStart() && quotes_ == 0) return;
  const bool isInner = (tag.IsStart() ? quotes_++ : --quotes_) % 2 != 0;
  HandleText(tag.IsStart() ? isInner ? "\u2018" : "\u201C" : isInner ? "\u2019" : "\u201D");
}

// If a frame contains a document that wasn't imported, such as a PDF file, a link is added so that the user
// can still open it.
void PageConverter::HandleFrame(const Token& tag) {
  const auto reference = tag.SearchForAttr("src");
  if (!reference) return;
  hasFrames_ = true;
  if (!tag.IsStart() || !anchors_.IsTargetMissing(*reference)) return;
  flow_.BreakRecord();
  AddPlainLink(*reference);
  flow_.BreakRecord();
}

void PageConverter::AddPlainLink(const std::string& reference) {
  auto link = run_.options.followLinks ? anchors_.ResolveLink(reference) : std::nullopt;
  if (link) flow_.BeginLink(std::move(*link));
  HandleText(reference);
  flow_.EndLink();
}

void PageConverter::HandleUnknown(const Token& tag) {
  // A check box at the start of a list item belongs to a list of tasks. Check boxes with an ID are usually
  // invisible and expand a menu.
  if (flow_.IsAfterBullet() && common::EqualIgnoringAsciiCase(tag.name, "input") &&
      tag.SearchForAttr("id").value_or("").empty() && HasWord(tag.SearchForAttr("type"), "checkbox")) {
    HandleText(tag.HasAttr("checked") ? "\u2611" : "\u2610");
    return flow_.AddSpace();
  }
  if (!run_.sendsUnhandled || tag.text.empty()) return;
  run_.sendsUnhandled = run_.out.Send(TFX_UNHANDLED_DATA, "HTML", ToInfobaseText(tag.text).c_str()) == 0;
}

}  // namespace html
