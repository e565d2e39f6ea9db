// Tests what stays when text is deleted or replaced: fields, links, formats, destinations and bookmarks.
#include "controls/document/tests/editing_test.h"
#include "platform/desk/clipboard.h"

namespace document {
namespace {

class DeletedTextTest : public EditingTest {
 protected:
  DeletedTextTest() {
    Sample().AddLevel("Chapter", "bold=1", "align=2");
    Sample().AddLevel("Section", "");
    for (const char* field : {"Year", "Place"}) Sample().AddField(field, "");
    for (const char* name : {"Here", "There"}) Sample().AddDestination(name);
    Sample().AddBookmark("Mine");
    Sample().AddGroup("Some");
    Sample().AddLinkStyle("Web", "underline=1");
  }

  Texts Describe(const Texts& markup) {
    Texts texts;
    for (const std::string& record : markup)
      texts.push_back(DescribeRecord(ParseRecord(record, Sample().names)));
    return texts;
  }
  // Describes the records above those from the previous test cases.
  Texts DescribeStored() {
    Texts texts;
    for (const Record& record : FlushAndReadRecords()) texts.push_back(DescribeRecord(record));
    texts.resize(texts.size() - former_);
    return texts;
  }

  void ShowAbove(const Texts& records) {
    former_ = sample_->page ? FlushAndReadRecords().size() : 0;
    ShowRecords(records);
  }

  size_t former_ = 0;

  static void Press(uint32_t key, uint32_t count = 1) {
    for (; count > 0; --count) PressAndReleaseKey(key);
  }
};

TEST_F(DeletedTextTest, NewTextTakesThePlaceOfTheOldText) {
  const struct {
    const char* before;
    uint32_t from, to;  // the replaced text
    const char* after;
  } cases[] = {{"in {field Year}1453{/field Year}", 3, 7, "in {field Year}new{/field Year}"},
               {"in {field Year}1453{/field Year}.", 5, 7, "in {field Year}14new{/field Year}."},
               {"in {field Year}1453{/field Year} AD", 5, 10, "in {field Year}14new{/field Year}"},
               {"in {field Year}1453{/field Year} AD", 3, 10, "in new"},
               {"in {field Year}1453{/field Year} AD", 3, 8, "in {field Year}new{/field Year}AD"},
               {"({field Year}1453{/field Year}), AD", 1, 8, "({field Year}new{/field Year}AD"},
               {"in {field Year}1453{/field Year}", 2, 7, "in{field Year}new{/field Year}"},
               {"in {link Jump j Web}here{/link}", 2, 7, "innew"},
               {"{field Place}Rome{/field Place}{field Year}1453{/field Year}", 4, 8,
                "{field Place}Rome{/field Place}{field Year}new{/field Year}"},
               {"{field Year}1453{/field Year} was", 4, 8, "{field Year}1453{/field Year}new"},
               {"see {link Jump j Web}here{/link}", 4, 8, "see {link Jump j Web}new{/link}"},
               {"see {link Jump j Web}here{/link} or", 4, 11, "see new"},
               {"see {popup Text}it{/link} or", 4, 6, "see {popup Text}new{/link} or"},
               {"a {char bold=1}bold{char} word", 2, 6, "a {char bold=1}new{char} word"},
               {"a {char bold=1}bold{char} word", 2, 11, "a {char bold=1}new{char}"},
               {"{dest Here}Title of", 0, 5, "{dest Here}new of"},
               {"a {dest Here}Title {bookmark Mine}of", 2, 8, "a {dest Here}new{bookmark Mine}of"},
               {"a T{dest Here}it{bookmark Mine}le", 2, 7, "a {dest Here}{bookmark Mine}new"}};
  const struct {
    const char* name;
    std::function<void(uint32_t from, uint32_t to)> replace;
  } ways[] = {
      {"typed over", [&](auto from, auto to) { Select(from, to), TypeCharacters("new"); }},
      {"deleted and typed",
       [&](auto from, auto to) { Select(from, to), Press(VK_DELETE), TypeCharacters("new"); }},
      {"Delete",
       [&](auto from, auto to) { SetCaret(0, from), Press(VK_DELETE, to - from), TypeCharacters("new"); }},
      {"Backspace",
       [&](auto from, auto to) { SetCaret(0, to), Press(VK_BACK, to - from), TypeCharacters("new"); }},
  };
  for (const auto& [before, from, to, after] : cases) {
    for (const bool isInCell : {false, true}) {
      const auto place = [&](const std::string& text) {
        return isInCell ? "{table}" + text + "{c}b{/table}" : text;
      };
      for (const auto& [name, replace] : ways) {
        SCOPED_TRACE(std::string(name) + (isInCell ? " in a cell: " : ": ") + before);
        ShowAbove({place(before)});
        const Texts first = DescribeStoredRecords();
        replace(from, to);
        EXPECT_EQ(DescribeStored(), Describe({place(after)}));
        UndoAll();
        EXPECT_EQ(DescribeStoredRecords(), first);
      }
    }
  }
}

TEST_F(DeletedTextTest, NewValueStaysInFieldAfterWrongOneWasUndone) {
  ShowAbove({"in {field Year}1453{/field Year}"});
  for (const auto undo : {Document_Undo, Document_UndoCommand}) {
    SetCaret(0, 7);
    Press(VK_BACK, 4);
    for (const char* value : {"1454", "1455"}) {
      TypeCharacters(value);
      ASSERT_DONE(undo(window_));
    }
    TypeCharacters("1456");
    EXPECT_EQ(DescribeStored(), Describe({"in {field Year}1456{/field Year}"}));
    UndoAll();
  }
}

TEST_F(DeletedTextTest, WordTypedBeforeFieldLeavesItWhenDeletionIsUndone) {
  ShowAbove({"in {field Year}1453{/field Year}"});
  for (const bool isSelected : {false, true}) {
    SetCaret(0, 3);
    TypeCharacters("about");
    if (isSelected) Select(8, 12);
    Press(VK_DELETE, isSelected ? 1 : 4);
    EXPECT_EQ(DescribeStored(), Describe({"in {field Year}about{/field Year}"}));
    ASSERT_DONE(Document_UndoCommand(window_));
    EXPECT_EQ(DescribeCaret(), "0:8");
    EXPECT_EQ(DescribeStored(), Describe({"in about{field Year}1453{/field Year}"}));
    UndoAll();
  }
}

TEST_F(DeletedTextTest, EditsKeepMarksGroupsAndLevels) {
  const auto type = [](const char* text) { return [=] { TypeCharacters(text); }; };
  const auto press = [](uint32_t key) { return [=] { PressAndReleaseKey(key); }; };
  const auto insert = [&](const char* text) { return [=, this] { Document_InsertA(window_, text, 0); }; };
  const auto cut = [&] { ASSERT_DONE(Document_Cut(window_)); };
  const auto paste = [&] { ASSERT_DONE(Document_Paste(window_, 0, 1)); };
  const auto cutAndType = [&] { cut(), TypeCharacters("new"); };
  const auto typeThenDelete = [](const char* text, uint32_t count) {
    return [=] { TypeCharacters(text), Press(VK_DELETE, count); };
  };
  const auto addField = [&] { Document_AddFields(window_, &Sample().names.at("Year"), 1); };
  const auto addRows = [&](uint32_t count) {
    return [=, this] {
      for (uint32_t row = 0; row < count; ++row) ASSERT_DONE(Document_InsertRows(window_, 1));
      TypeCharacters("5");
    };
  };
  const auto addColumn = [&] {
    ASSERT_DONE(Document_InsertCols(window_, 1));
    TypeCharacters("5");
  };
  const auto deleteNextLine = [] { Press(VK_DELETE, 4), TypeCharacters("x"); };
  // Copies the second record with its end, and pastes it in place of the first four characters.
  const auto pasteLine = [&](uint32_t format) {
    return [=, this] {
      Document_SetSelection(window_, 2, 0, 1, 0);
      ASSERT_DONE(Document_Copy(window_));
      Select(0, 4);
      ASSERT_DONE(Document_Paste(window_, format, 1));
    };
  };
  const std::string title = "{level Chapter}{group Some}{para align=2}{heading}Title{/heading}";
  const struct {
    Texts before;
    Position from, to;
    std::function<void()> edit;
    Texts after;
  } cases[] = {
      {{"{dest Here}Title"}, {0, 0}, {0, 1}, press(VK_DELETE), {"{dest Here}itle"}},
      {{"{dest Here}Title"}, {0, 0}, {0, 1}, cut, {"itle"}},
      {{"{dest Here}Title"}, {0, 0}, {0, 5}, press(VK_DELETE), {"{dest Here}"}},
      {{"{dest Here}one{p}two"}, {0, 0}, {0, 4}, press(VK_DELETE), {"two"}},
      {{"{dest Here}one{p}t{dest There}wo"}, {0, 0}, {0, 6}, type("x"), {"{dest Here}{dest There}xo"}},
      {{"one{p}{dest Here}two"}, {0, 3}, {0, 7}, press(VK_DELETE), {"one"}},
      {{"{table}{dest Here}a{c}b{c}c{/table}"},
       {0, 0},
       {0, 2},
       press(VK_DELETE),
       {"{table}{dest Here}{c}{c}c{/table}"}},
      {{"{table}{dest Here}a{c}b{c}c{/table}"}, {0, 0}, {0, 2}, cut, {"{table}{c}{c}c{/table}"}},

      {{"one{dest Here}"}, {0, 3}, {0, 3}, type(" two"), {"one{dest Here} two"}},
      {{"one{dest Here}{p}two"}, {0, 3}, {0, 3}, insert("\x0Ex"), {"one{dest Here}{p}x{p}two"}},
      {{"one{dest Here}"}, {0, 3}, {0, 3}, insert("\fx"), {"one{dest Here}", "x"}},
      {{"{dest Here}one"}, {0, 0}, {0, 0}, type("x"), {"x{dest Here}one"}},

      {{title, "", "z"}, {1, 0}, {1, 0}, press(VK_BACK), {title, "z"}},
      {{title, "", "z"}, {0, 5}, {0, 5}, press(VK_DELETE), {title, "z"}},
      {{"", title}, {0, 0}, {0, 0}, press(VK_DELETE), {title}},
      {{title, "{dest Here}s{char bold=1}!", "z"},
       {1, 0},
       {1, 0},
       press(VK_BACK),
       {"{level Chapter}{para align=2}{heading}Title{dest Here}s{char bold=1}!{char}{/heading}", "z"}},
      {{title, "x", "text", "z"},
       {0, 3},
       {2, 2},
       press(VK_DELETE),
       {"{level Chapter}{para align=2}{heading}Titxt{/heading}", "z"}},
      {{title, "{level Section}{heading}One{/heading}", "z"},
       {1, 0},
       {1, 0},
       press(VK_BACK),
       {"{level Chapter}{para align=2}{heading}TitleOne{/heading}", "z"}},
      {{"{level Section}{heading}One{/heading}", title, "z"},
       {1, 0},
       {1, 0},
       press(VK_BACK),
       {"{level Chapter}{group Some}{para align=2}{heading}OneTitle{/heading}", "z"}},
      {{title, title, "z"},
       {0, 5},
       {0, 5},
       press(VK_DELETE),
       {"{level Chapter}{group Some}{para align=2}{heading}TitleTitle{/heading}", "z"}},

      // Empty fields
      {{"weight {field Year}{/field Year}kg"},
       {0, 7},
       {0, 7},
       type("2.5"),
       {"weight {field Year}2.5{/field Year}kg"}},
      {{"see rose{field Year}{/field Year}"},
       {0, 8},
       {0, 8},
       type("s are\rred"),
       {"see roses are{field Year}{/field Year}{p}red"}},
      {{"a {field Year}{/field Year}{field Place}{/field Place}"},
       {0, 2},
       {0, 2},
       type("2 m"),
       {"a {field Year}2 m{/field Year}{field Place}{/field Place}"}},
      {{"a {field Year}{/field Year}{dest Here}{field Place}{/field Place}"},
       {0, 2},
       {0, 2},
       type("12"),
       {"a {field Year}12{/field Year}{dest Here}{field Place}{/field Place}"}},
      {{"{field Place}in {field Year}{/field Year}, Rome"},
       {0, 3},
       {0, 3},
       type("2"),
       {"{field Place}in {field Year}2{/field Year}, Rome"}},
      {{"{dest Here}{field Place}{field Year}{/field Year}{/field Place}"},
       {0, 0},
       {0, 0},
       type("2"),
       {"{dest Here}{field Place}{field Year}2{/field Year}{/field Place}"}},
      {{"the year {field Year}{/field Year}!"},
       {0, 4},
       {0, 8},
       type("month"),
       {"the month {field Year}{/field Year}!"}},
      {{"the year {field Year}{/field Year}now"},
       {0, 4},
       {0, 12},
       type("month"),
       {"the month{field Year}{/field Year}"}},
      {{"one {field Year}{/field Year}", "two"},
       {0, 4},
       {1, 0},
       press(VK_DELETE),
       {"one {field Year}{/field Year}two"}},
      {{"{field Year}{/field Year}{p}one"},
       {0, 0},
       {0, 0},
       press(VK_DELETE),
       {"{field Year}{/field Year}one"}},
      {{"{field Year}{/field Year}{p}{table}a{/table}"},
       {0, 0},
       {0, 0},
       press(VK_DELETE),
       {"{table}a{/table}"}},
      {{"10{field Year}{/field Year}cm"}, {0, 1}, {0, 2}, press(VK_DELETE), {"1{field Year}{/field Year}cm"}},
      {{"rose{field Year}{/field Year}", "bud is"},
       {0, 4},
       {1, 0},
       press(VK_DELETE),
       {"rosebud{field Year}{/field Year} is"}},
      {{"one {field Year}{/field Year}"},
       {0, 4},
       {0, 4},
       insert("\fx"),
       {"one {field Year}{/field Year}", "x"}},
      {{"one {field Year}{/field Year}two"},
       {0, 4},
       {0, 4},
       insert("\fx"),
       {"one ", "x{field Year}{/field Year}two"}},
      {{"a {field Year}{/field Year}b c"}, {0, 0}, {0, 3}, addField, {"{field Year}a b{/field Year} c"}},
      {{"a {field Year}{/field Year}b", "{char bold=1}new"},
       {0, 2},
       {0, 2},
       paste,
       {"a {field Year}{char bold=1}new{char}{/field Year}b", "{char bold=1}new"}},
      {{"a {field Year}{/field Year}b c", "x", "z"},
       {0, 0},
       {0, 4},
       [&] { cut(), SetCaret(1, 1), paste(); },
       {"c", "xa {field Year}{/field Year}b ", "z"}},
      {{"a {field Year}{/field Year}b c", "x", "z"},
       {0, 0},
       {0, 4},
       [&] { cut(), paste(); },
       {"a {field Year}{/field Year}b c", "x", "z"}},

      {{"{table}a{c}{field Year}1453{/field Year} AD{/table}"},
       {0, 2},
       {0, 2},
       addRows(2),
       {"{table}{c}{field Year}5{/field Year}{r}{c}{field Year}{/field Year}{r}"
        "a{c}{field Year}1453{/field Year} AD{/table}"}},
      {{"{table}{field Year}1453{r}{/field Year}a 1 b{/table}"},
       {0, 5},
       {0, 5},
       addRows(1),
       {"{table}{field Year}1453{/field Year}{r}{field Year}5{/field Year}{r}a 1 b{/table}"}},
      {{"{table}in {field Place}Rome{/field Place}{/table}"},
       {0, 0},
       {0, 0},
       addRows(1),
       {"{table}5{r}in {field Place}Rome{/field Place}{/table}"}},
      {{"{table}{field Year}1453{/field Year}{/table}"},
       {0, 0},
       {0, 0},
       addColumn,
       {"{table}5{c}{field Year}1453{/field Year}{/table}"}},

      {{"{group Some}one"}, {0, 3}, {0, 3}, insert("\fx\fy"), {"{group Some}one", "x", "y"}},
      {{"{group Some}one"}, {0, 1}, {0, 1}, insert("\fx\f"), {"{group Some}o", "x", "{group Some}ne"}},
      {{"{group Some}one"}, {0, 0}, {0, 0}, insert("x\f"), {"x", "{group Some}one"}},
      {{"{group Some}"}, {0, 0}, {0, 0}, insert("\f"), {"{group Some}", ""}},

      {{"in {field Year}1453{/field Year}", "{char bold=1}new"},
       {0, 3},
       {0, 7},
       paste,
       {"in {field Year}{char bold=1}new{char}{/field Year}", "{char bold=1}new"}},
      {{"in {field Year}1453{/field Year}", "{char bold=1}new"},
       {0, 5},
       {0, 5},
       paste,
       {"in {field Year}14{char bold=1}new{char}53{/field Year}", "{char bold=1}new"}},
      {{"in {field Year}1453", "{char bold=1}new"},
       {0, 7},
       {0, 7},
       paste,
       {"in {field Year}1453{/field Year}{char bold=1}new{char}{field Year}", "{char bold=1}new"}},
      {{"{link Jump j}here{/link}", "a", "z"}, {0, 0}, {0, 0}, pasteLine(0), {"a", "", "a", "z"}},
      {{"{link Jump j}here{/link}", "a", "z"}, {0, 0}, {0, 0}, pasteLine(CF_TEXT), {"a{n}", "a", "z"}},

      {{"see {link Jump j}here{/link}."}, {0, 4}, {0, 8}, cutAndType, {"see new."}},
      {{"see {link Jump j}here{/link}."}, {0, 4}, {0, 6}, cutAndType, {"see {link Jump j}newre{/link}."}},
      {{"in {field Year}1453{/field Year}."},
       {0, 3},
       {0, 3},
       typeThenDelete("1454", 4),
       {"in {field Year}1454{/field Year}."}},
      {{"see {link Jump j}here{/link}."},
       {0, 4},
       {0, 4},
       typeThenDelete("H", 1),
       {"see {link Jump j}Here{/link}."}},
      {{"see {link Jump j}here{/link}."},
       {0, 4},
       {0, 4},
       typeThenDelete("It is.", 1),
       {"see It is.{link Jump j}ere{/link}."}},
      {{"one", "{link Jump j}two{/link}", "z"}, {0, 3}, {0, 3}, deleteNextLine, {"onex", "z"}},
      {{title, "body", "z"}, {0, 0}, {1, 4}, type("x"), {"x", "z"}}};
  for (const auto& [before, from, to, edit, after] : cases) {
    SCOPED_TRACE(before[0] + " -> " + after[0]);
    ShowAbove(before);
    const Texts first = DescribeStoredRecords();
    if (before.size() == 2) {
      Document_SetSelection(window_, 1, 3, 1, 0);
      ASSERT_DONE(Document_Copy(window_));
    }
    Document_SetSelection(window_, to.record, to.offset, from.record, from.offset);
    edit();
    EXPECT_EQ(DescribeStored(), Describe(after));
    UndoAll();
    EXPECT_EQ(DescribeStoredRecords(), first);
  }
}

}  // namespace
}  // namespace document
