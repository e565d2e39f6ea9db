// Makes random edits and compares the result with a simple model of the text: a list of characters, each of
// which has all its attributes.
#include "controls/document/tests/editing_test.h"
#include "controls/document/text/record_to_token_converter.h"
#include "platform/test_process.h"

namespace document {
namespace {

constexpr char kParagraphEnd = '|', kRecordEnd = '$';

// Attributes of a character. The attributes of a paragraph or a record belong to the character that ends it.
enum Flag : uint32_t {
  kBold = 1,
  kStyled = 2,
  kHighlighted = 4,
  kInField = 8,
  kLinked = 0x10,
  kOfCharacter = 0x1F,
  kDestination = 0x20,
  kCentered = 0x40,
  kNoted = 0x80,
  kGrouped = 0x100,
  kPageBreak = 0x200
};

struct Character {
  char c;
  uint32_t flags = 0;

  bool EndsParagraph() const { return c == kParagraphEnd || c == kRecordEnd; }
  bool operator==(const Character&) const = default;
};
using List = std::vector<Character>;

List ListOf(const Fragment& records) {
  List list;
  for (const Record& record : records) {
    const std::string text = DescribeText(record);
    for (uint32_t offset = 0; offset < record.Length(); ++offset) {
      const TextLocation place = record.Locate(offset);
      const CharAttributes& own = *place.run->attributes;
      const uint32_t at = offset - place.paragraphStart;
      Character& made = list.emplace_back(offset + 1 == record.Length() ? kRecordEnd : text[offset]);
      const auto set = [&](Flag flag, bool on) { made.flags |= on ? flag : 0u; };
      set(kBold, own.local.bold);
      set(kStyled, !IsNone(own.style));
      set(kHighlighted, !IsNone(own.highlighter));
      set(kInField, !own.fields.empty());
      set(kLinked, place.run->link != nullptr);
      set(kDestination, !place.paragraph->GetMarksBetween(at, at + 1).empty());
      set(kCentered, made.EndsParagraph() && place.paragraph->attributes->local.alignment != 0);
      set(kNoted, made.EndsParagraph() && place.paragraph->note);
      set(kGrouped, made.c == kRecordEnd && !record.groups.empty());
      set(kPageBreak, made.c == kRecordEnd && record.hasPageBreak);
    }
  }
  return list;
}

std::string Printed(const List& list) {
  std::ostringstream out;
  uint32_t last = 0;
  for (const auto& [c, flags] : list) {
    if (std::exchange(last, flags) != flags) out << '<' << std::hex << flags << '>';
    out << c;
  }
  return out.str();
}

// The text with a selection, and all its earlier states.
struct Model {
  List list;
  size_t from = 0, to = 0;
  std::vector<List> history;
  // Ends of the two parts into which a paragraph with a note was last split. Normally, the first part keeps
  // the note. If it was just typed above the second part, the second part keeps the note. The model can't
  // tell which is the case, so it takes the result from the window.
  std::optional<std::pair<size_t, size_t>> split;

  Position GetPosition(size_t index) const {
    Position position;
    for (const Character& character : std::span(list).first(index))
      position = character.c == kRecordEnd ? Position{position.record + 1}
                                           : Position{position.record, position.offset + 1};
    return position;
  }
  bool BeginsParagraph(size_t index) const { return index == 0 || list[index - 1].EndsParagraph(); }
  size_t EndOfParagraph(size_t index) const {
    while (!list[index].EndsParagraph()) ++index;
    return index;
  }
  size_t EndOfRecord(size_t index) const {
    while (list[index].c != kRecordEnd) ++index;
    return index;
  }

  bool BeginsRecord(size_t index) const { return index == 0 || list[index - 1].c == kRecordEnd; }

  // What new text takes over from the text that it replaces.
  struct Replaced {
    std::optional<uint32_t> like;  // attributes for the new text
    bool hadDestination = false;
  };

  Replaced Delete(bool isSelected = true, bool isReplaced = false, bool keepsDestination = true) {
    if (from == to) return history.push_back(list), Replaced{};
    // A destination stays if a part of its paragraph is left, or if new text replaces it.
    const size_t firstEnd = EndOfParagraph(from);
    const bool isInParagraph = firstEnd >= to;
    Replaced replaced;
    for (size_t at = from; keepsDestination && at < to; ++at) {
      const bool isLeft = isInParagraph || (at <= firstEnd && (isReplaced || !BeginsParagraph(from))) ||
                          (EndOfParagraph(at) >= to && (isReplaced || !list[to].EndsParagraph()));
      replaced.hadDestination |= isLeft && list[at].flags & kDestination;
    }
    if (!list[from].EndsParagraph()) {
      size_t first = from;  // without blanks at the start, unless there is nothing else
      while (first < to && (list[first].c == ' ' || list[first].EndsParagraph())) ++first;
      if (first == to) first = from;
      replaced.like = (list[from].flags & kOfCharacter & ~kInField) | (list[first].flags & kInField);
      const uint32_t before = BeginsParagraph(from) ? 0 : list[from - 1].flags;
      size_t last = to - 1;  // without blanks at the end
      while (last > from && (list[last].c == ' ' || list[last].EndsParagraph())) --last;
      for (const Flag flag : {kInField, kLinked})
        if (!((list[last].flags | before) & flag)) *replaced.like &= ~flag;
    }
    // If nothing is left of the last record, the first one keeps its attributes.
    if (EndOfRecord(from) < to && !BeginsRecord(from) && list[to].c == kRecordEnd) {
      list[to].flags = (list[to].flags & (kNoted | kPageBreak | kDestination)) |
                       (list[firstEnd].flags & (kOfCharacter | kCentered)) |
                       (list[EndOfRecord(from)].flags & kGrouped);
    }
    // If one of the joined paragraphs has a note, the result has a note. A selected paragraph is deleted
    // together with its note.
    const bool hasNote = !(isSelected && BeginsParagraph(from)) && (list[firstEnd].flags & kNoted) != 0;
    list.erase(list.begin() + static_cast<ptrdiff_t>(from), list.begin() + static_cast<ptrdiff_t>(to));
    to = from;
    if (hasNote) Set(EndOfParagraph(from), kNoted, true);
    history.push_back(list);
    if (replaced.hadDestination) history.back()[from].flags |= kDestination;
    if (!isReplaced) list = history.back();
    return replaced;
  }
  void Paste(List piece) {
    const auto hasDestination = [](const Character& c) { return (c.flags & kDestination) != 0; };
    const Model before = *this;
    const Replaced replaced = Delete(true, true, std::ranges::none_of(piece, hasDestination));
    // If the destination is still in the text, it isn't copied.
    if (replaced.hadDestination || std::ranges::any_of(list, hasDestination))
      for (Character& copied : piece) copied.flags &= ~kDestination;
    size_t next = from;  // the next character that isn't a paragraph end
    while (list[next].c == kParagraphEnd) ++next;
    const bool isOutside = BeginsRecord(from) || list[next].c == kRecordEnd;
    const uint32_t around = replaced.like ? *replaced.like
                            : isOutside   ? 0
                                          : list[from - 1].flags & list[next].flags;
    const bool isInLine = std::ranges::none_of(piece, &Character::EndsParagraph);
    for (Character& copied : piece) copied.flags |= around & (isInLine ? kInField | kLinked : kInField);
    if (!isInLine) KeepBothSides(before, piece);
    Insert(std::move(piece), replaced);
  }
  // If the piece contains the end of a paragraph or record, the text on both sides of it stays as it was
  // before the deletion, even if the deletion has joined it.
  void KeepBothSides(const Model& before, List& piece) {
    std::copy(before.list.begin() + static_cast<ptrdiff_t>(before.to), before.list.end(),
              list.begin() + static_cast<ptrdiff_t>(from));
    const size_t paragraphEnd = before.EndOfParagraph(from), recordEnd = before.EndOfRecord(from);
    if (!BeginsParagraph(from)) {
      const auto end = std::ranges::find_if(piece, &Character::EndsParagraph);
      const uint32_t flags = before.list[paragraphEnd].flags;
      end->flags = (end->flags & ~kCentered) | (flags & (kCentered | kNoted));
      // If the paragraph is divided, the first part keeps the note.
      if (paragraphEnd >= before.to && flags & kNoted) {
        const size_t lastEnd = EndOfParagraph(from);
        Set(lastEnd, kNoted, false);
        split.emplace(from + static_cast<size_t>(end - piece.begin()), lastEnd + piece.size());
      }
    }
    const bool isInRecord = recordEnd >= before.to;
    if (!isInRecord && !BeginsRecord(from) && std::ranges::count(piece, kRecordEnd, &Character::c) == 0)
      std::find_if(piece.rbegin(), piece.rend(), [](const Character& c) { return c.EndsParagraph(); })->c =
          kRecordEnd;
    const auto end = std::ranges::find(piece, kRecordEnd, &Character::c);
    if (end == piece.end()) return;
    // New records don't join the group of the record that they divide.
    const uint32_t group = before.list[recordEnd].flags & kGrouped;
    if (!BeginsRecord(from)) end->flags &= ~kGrouped;
    const bool isAtEnd = isInRecord && list[from].c == kRecordEnd;
    if (!BeginsRecord(from) || isAtEnd) end->flags |= group;
    if (isAtEnd) Set(from, kGrouped, false);
  }
  void Insert(List piece, const Replaced& replaced) {
    if (piece.empty()) return;
    // At the end of a paragraph, new text is inserted after the destination.
    const bool isAtEnd = list[from].EndsParagraph() && list[from].flags & kDestination;
    if (isAtEnd) Set(from, kDestination, false);
    if (isAtEnd || replaced.hadDestination) piece[0].flags |= kDestination;
    list.insert(list.begin() + static_cast<ptrdiff_t>(from), piece.begin(), piece.end());
  }
  void Type(std::string_view text, uint32_t ofRecordEnd = 0) {
    const Model before = *this;
    const Replaced replaced = Delete(true, true);
    const uint32_t like =
        replaced.like.value_or(list[BeginsParagraph(from) ? from : from - 1].flags & kOfCharacter);
    const uint32_t paragraph = list[EndOfParagraph(from)].flags & kCentered;
    List piece;
    for (const char c : text) {
      Character& typed = piece.emplace_back(c, like);
      if (typed.EndsParagraph()) typed.flags |= paragraph;
      if (c == kRecordEnd) typed.flags |= ofRecordEnd;
    }
    if (std::ranges::any_of(piece, &Character::EndsParagraph)) KeepBothSides(before, piece);
    Insert(std::move(piece), replaced);
  }
  void TakeNoteFrom(const List& shown) {
    if (split && !(shown[split->first].flags & kNoted)) {
      Set(split->first, kNoted, false);
      Set(split->second, kNoted, true);
    }
    split.reset();
  }

  void Set(size_t index, Flag flag, bool on) {
    list[index].flags = (list[index].flags & ~flag) | (on ? flag : 0u);
  }
  void SetCharacters(Flag flag, bool on) {
    for (size_t index = from; index < to; ++index) Set(index, flag, on);
  }
  // Words are highlighted as a whole.
  void SetHighlighter(bool on) {
    if (from == to) return;
    const auto isInWord = [&](size_t index) {
      return index > 0 && std::isalpha(list[index - 1].c) && std::isalpha(list[index].c);
    };
    size_t first = from, end = to;
    while (isInWord(first)) --first;
    while (isInWord(end)) ++end;
    for (; first < end; ++first) Set(first, kHighlighted, on);
  }
  // If the link continues to the end mark of the record, the end mark is changed as well, although it can't
  // be selected.
  void SetLink(bool on) {
    const bool runsOn = from < to && list[to].c == kRecordEnd && list[to - 1].c != kRecordEnd &&
                        (list[to - 1].flags & list[to].flags & kLinked);
    SetCharacters(kLinked, on);
    if (runsOn) Set(to, kLinked, on);
  }
  void SetParagraphs(Flag flag, bool on) {
    for (size_t index = from; index < std::max(to, from + 1); ++index) Set(EndOfParagraph(index), flag, on);
  }
  // A record in which nothing is selected isn't changed, except for an empty one at the end of the text if
  // everything is selected.
  void SetRecords(Flag flag) {
    const bool isEverything = from == 0 && to + 1 == list.size();
    for (size_t index = from; index < std::max(to + isEverything, from + 1); ++index)
      Set(EndOfRecord(index), flag, true);
  }
};

// Acts as another user: loads saved changes, replaces the first letter of a record with "P", and saves.
// Returns 0 if that was successful.
int OverwriteAsAnotherUser(uint32_t index) {
  static std::optional<SampleInfobase> own;
  if (!own) own.emplace("sample.tav", SampleInfobase::Existing{});
  TokenToRecordConverter builder;
  tagTAVRECORD* writer = nullptr;
  RequireSuccess(Tav_RefreshInfobase(own->infobase));
  if (Tav_LockPageRecords(own->page, index, 1) != TAV_OK) return 1;
  RequireSuccess(Tav_ReadPageRecordsA(own->page, index, 1, TokenToRecordConverter::OnToken, &builder));
  bool isFirst = true;
  const Record record =
      builder.FinishFragment()->front().TransformParagraphs([&](const ParagraphPtr& paragraph) {
        auto changed = std::make_shared<Paragraph>(*paragraph);
        if (std::exchange(isFirst, false) && std::isalpha(changed->text[0])) changed->text[0] = 'P';
        return changed;
      });
  const tagTAVID id = own->GetRecordId(index);
  RequireSuccess(Tav_OpenPageRecord(own->page, &id, &writer));
  auto write = [&](uint32_t token, uintptr_t a, uintptr_t b) {
    return Tav_WriteRecordA(writer, token, a, b) == TAV_OK;
  };
  TokenSink sink(write);
  WriteStoredTokens(record, sink);
  RequireSuccess(Tav_CloseRecord(writer, nullptr));
  return Tav_CommitA(own->infobase, nullptr, nullptr);
}

class PlainListTest : public EditingTest {
 protected:
  void Begin() {
    Sample().AddCharStyle("Slanted", "italic=1");
    Sample().AddHighlighter("Yellow", "back=0x80FFFF");
    Sample().AddField("Name", "");
    Sample().AddDestination("Here");
    Sample().AddGroup("Some");
    Sample().AddPicture("Sun", 150, 150);
    ShowRecords({"{note N}one {char bold=1}two{char} three{p}{para align=2}four",
                 "{group Some}five{p}{p}six{pagebreak}", "", "{link Jump j}seven{/link} {dest Here}eight",
                 "nine"});
    Reopen();
    model_ = {ListOf(FlushAndReadRecords())};
  }

  uint32_t Below(size_t end) { return static_cast<uint32_t>(random_() % end); }

  void SelectAnywhere(ZWND window) {
    model_.from = Below(model_.list.size());
    model_.to =
        std::min<size_t>(model_.from + (Below(3) ? Below(Below(4) ? 5 : 25) : 0), model_.list.size() - 1);
    Position anchor = model_.GetPosition(model_.from), caret = model_.GetPosition(model_.to);
    if (Below(2)) std::swap(anchor, caret);
    Document_SetSelection(window, caret.record, caret.offset, anchor.record, anchor.offset);
  }

  // Makes a random edit in the window and in the model. Returns the error code from the window.
  int32_t EditAnyhow(ZWND w) {
    SelectAnywhere(w);
    Model& m = model_;
    m.history.push_back(m.list);
    const bool on = Below(3);
    const auto id = [&](const char* name) { return on ? &Sample().names.at(name) : nullptr; };
    const tagTAVLINKA link{sizeof link, "Jump", 1, "j"};
    const tagTAVCHARA bold = ParseCharFormat(on ? "bold=1" : "bold=0");
    const tagTAVPARA centered = ParseParaFormat(on ? "align=2" : "align=0");
    const uint32_t kind = Below(20);
    trace_ += " " + std::to_string(kind) + "@" + std::to_string(m.from) + "-" + std::to_string(m.to);
    switch (kind) {
      case 0:
        return m.Type("ab>c"), Document_InsertA(w, "ab\tc", 0);
      case 1:
        return m.Type("d|e"), Document_InsertA(w, "d\016e", 0);
      case 2:
        return m.Type("f$$g"), Document_InsertA(w, "f\f\fg", 0);
      case 3:
        return m.Type("$", kPageBreak), Document_InsertBreak(w, DOCUMENT_BREAK_PAGE);
      case 4:
        return m.Type("@"), Document_InsertPicture(w, &Sample().names.at("Sun"), nullptr);
      case 5:
        return m.Type("#"), Document_InsertGenerate(w, 1);
      case 6:
      case 7:
        return DeleteOne(w, kind == 6);
      case 8:
        return Copy(w);
      case 9:
        return copied_.empty() ? 0 : (m.Paste(copied_), Document_Paste(w, 0, 1));
      case 10:
        return m.SetCharacters(kBold, on), Document_SetCharFormat(w, &bold);
      case 11:
        return m.SetCharacters(kStyled, on), Document_SetCharStyle(w, id("Slanted"));
      case 12:
        return m.SetHighlighter(on), Document_SetHighlighter(w, id("Yellow"));
      case 13:
        return m.SetCharacters(kInField, on), Document_AddFields(w, id("Name"), 1);
      case 14:
        return m.SetLink(on), Document_SetLink(w, on ? &link : nullptr, nullptr);
      case 15:
        return m.Set(m.from, kDestination, on), SetDestination(w, id("Here"));
      case 16:
        return m.SetParagraphs(kCentered, on), Document_SetParaFormat(w, &centered);
      case 17:
        return m.SetParagraphs(kNoted, on), Document_SetNote(w, on ? &link : nullptr);
      case 18:
        return m.SetRecords(kGrouped), Document_AddGroups(w, &Sample().names.at("Some"), 1);
      default:
        return m.Type("more words "), Document_InsertA(w, "more words ", 0);
    }
  }

  // Compares the text in the window with the model. The end of the text can't be selected, so it isn't
  // compared.
  void ExpectInWindow(ZWND window) {
    const List shown = ListIn(window);
    model_.TakeNoteFrom(shown);
    EXPECT_EQ(Printed(shown), Printed(WithoutEnd(model_.list))) << trace_;
  }
  static List ListIn(ZWND window) { return WithoutEnd(ListOf(ReadWindowRecords(window))); }
  static List WithoutEnd(List list) { return list.pop_back(), list; }

  Model model_;
  std::mt19937 random_;
  std::string trace_;
  bool hasOtherUsers_ = false;

 private:
  // After a deletion, a character can have the same destination several times. Each call removes one.
  static int32_t SetDestination(ZWND window, const tagTAVID* destination) {
    tagTAVID id;
    int32_t code = Document_SetDestination(window, destination);
    while (code == 0 && !destination && Document_GetDestination(window, &id))
      code = Document_SetDestination(window, nullptr);
    return code;
  }

  int32_t DeleteOne(ZWND window, bool forward) {
    const bool isSelected = model_.from < model_.to;
    if (!isSelected) {
      if (forward ? model_.to + 1 == model_.list.size() : model_.from == 0) return 0;
      if (forward)
        ++model_.to;
      else
        --model_.from;
    }
    model_.Delete(isSelected);
    return Document_Delete(window, 1, forward);
  }

  int32_t Copy(ZWND window) {
    if (model_.from == model_.to) return 0;
    const std::span<const Character> selected =
        std::span(model_.list).subspan(model_.from, model_.to - model_.from);
    copied_.assign(selected.begin(), selected.end());
    // The note of a paragraph is only copied together with the start of the paragraph.
    const auto end = std::ranges::find_if(copied_, &Character::EndsParagraph);
    if (end != copied_.end() && !model_.BeginsParagraph(model_.from)) end->flags &= ~kNoted;
    if (hasOtherUsers_) Document_Refresh(window);
    return Document_Copy(window);
  }

  List copied_;
};

TEST_F(PlainListTest, EditsAreDisplayedStoredAndUndone) {
  Begin();
  const Texts first = DescribeStoredRecords();
  for (uint32_t seed = 0; seed < 40 * GetRoundCount() && !HasFailure(); ++seed) {
    random_.seed(seed);
    trace_ = "seed " + std::to_string(seed);
    for (int step = 0; step < 20 && !HasFailure(); ++step) {
      ASSERT_DONE(EditAnyhow(window_)) << trace_;
      ExpectInWindow(window_);
      if (Below(4) == 0) {
        ASSERT_EQ(Printed(ListOf(FlushAndReadRecords())), Printed(model_.list)) << trace_;
      }
    }
    while (Document_CanUndo(window_)) {
      ASSERT_DONE(Document_Undo(window_));
      const List now = ListOf(FlushAndReadRecords());
      while (!model_.history.empty() && model_.history.back() != now) model_.history.pop_back();
      ASSERT_FALSE(model_.history.empty()) << trace_ << " never was " << Printed(now);
    }
    ASSERT_EQ(DescribeStoredRecords(), first) << trace_;
    model_ = {ListOf(FlushAndReadRecords())};
  }
}

TEST_F(PlainListTest, NothingIsLostWithTwoWindowsOtherUserAndFailures) {
  constexpr uint32_t kReach = 4;  // number of records that the other process changes
  platform::TestProcess::Steps steps;
  for (uint32_t index = 0; index < kReach; ++index)
    steps.push_back([=] { return OverwriteAsAnotherUser(index); });
  platform::TestProcess otherUser(steps);
  Begin();
  hasOtherUsers_ = true;
  ZWND windows[] = {OpenDocument(), window_};
  Document_SetUndoLevels(windows[0], 10);
  ASSERT_DONE(Document_SetBinderPage(windows[0], Sample().otherPage));
  int done = 0, failed = 0;

  for (uint32_t step = 0; step < 300 * GetRoundCount() && !HasFailure(); ++step) {
    trace_ = "step " + std::to_string(step);
    if (Below(6) == 0) {
      std::swap(windows[0], windows[1]);
      Wnd_Send(windows[1], WM_KILLFOCUS);
    }
    const ZWND window = windows[0];
    if (Below(8) == 0) Document_Idle(window, 6);
    if (Below(8) == 0) {
      ASSERT_DONE(Document_Flush(window));
      Save();
      const uint32_t index = Below(std::min(kReach, Document_GetRecordCount(window)));
      ASSERT_EQ(otherUser.RunStep(static_cast<int>(index)), 0) << trace_;
      size_t start = 0;
      for (uint32_t record = 0; record < index; ++record) start = model_.EndOfRecord(start) + 1;
      if (std::isalpha(model_.list[start].c)) model_.list[start].c = 'P';
    }

    const List before = model_.list;
    const bool isToFail = Below(5) == 0;
    simulated.writesBeforeFailure = isToFail ? static_cast<int>(Below(2)) : -1;
    const int32_t code = EditAnyhow(window);
    const bool hasFailed = isToFail && std::exchange(simulated.writesBeforeFailure, -1) < 0;
    // Undo the steps that were completed before a write failed.
    for (int undone = 0; code != 0 && hasFailed && undone < 2; ++undone) {
      if (ListIn(window) != WithoutEnd(before)) Document_Undo(window);
    }
    if (code != 0) model_.list = before, model_.split.reset();
    // If the text can't be written before pasting, the pasted copy keeps its destination, which then exists
    // twice.
    if (code == 0 && hasFailed) {
      const List shown = ListIn(window);
      for (size_t at = 0; at < std::min(shown.size(), model_.list.size()); ++at)
        model_.list[at].flags |= shown[at].flags & kDestination;
    }
    done += code == 0;
    failed += code != 0 && hasFailed;
    Document_Refresh(window);
    ExpectInWindow(window);
    if (Below(10) == 0) {
      ASSERT_DONE(Document_Flush(window));
      ExpectInWindow(windows[1]);
    }
    model_.history.clear();
  }
  EXPECT_THAT((std::array{done, failed}), testing::Each(testing::Gt(5)));
  for (const ZWND window : windows) ASSERT_DONE(Document_SetBinderPage(window, nullptr));
  Save();
  Reopen();
  EXPECT_EQ(Printed(ListOf(FlushAndReadRecords())), Printed(model_.list));
}

}  // namespace
}  // namespace document
