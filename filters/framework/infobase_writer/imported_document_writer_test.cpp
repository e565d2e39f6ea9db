/*
 * Tests the InfobaseWriter by feeding it printed codes and comparing what it stores, returns and
 * logs. Most tests pass a string to ImportCodes, whose result names the codes that failed with
 * their error numbers and, after "=>", the error of the import as a whole. They then take the log
 * and export the infobase again as codes, so that input and output are in the same notation. Tests
 * that need control between single codes drive a writer directly through WriteCode and Close. The
 * SharedInfobaseTest fixture adds a second process that holds the same infobase open and adds,
 * changes or saves definitions at chosen moments.
 */
#include <sys/resource.h>

#include <csignal>

#include "filters/framework/infobase/embedded_object_copying.h"
#include "filters/framework/infobase/object_and_property_name_constants.h"
#include "filters/framework/infobase/properties_and_name_lists.h"
#include "filters/framework/infobase/strings.enu.h"
#include "filters/framework/infobase/testing/infobase_bench.h"
#include "platform/test_process.h"

namespace framework::infobase {
namespace {

using testing::HasSubstr;
using testing::Not;

class WriterTest : public InfobaseBench {
 protected:
  // The defaults state that no code fails and nothing is logged, so a case names results and log
  // only where it expects trouble. An empty string stands in for a skipped member when a later one
  // is needed.
  struct Case {
    const char *codes, *records, *results = "", *log = "", *options = "";
  };
  // Writes the codes of each case to a new infobase, which has a level and some styles, and compares the
  // result.
  void Check(std::initializer_list<Case> cases) {
    // These come before the codes of each case, so 'H', 'C', 'Red' and 'Blue' exist there, while a
    // name like 'None' is undefined on purpose. If a definition failed, it would appear in the
    // results of the case.
    const std::string definitions =
        "ADD_LEVEL('H') DEFINE_CHAR_STYLE('C', {}) DEFINE_PEN('Red', {}) DEFINE_PEN('Blue', {}) ";
    for (const Case& test : cases) {
      SCOPED_TRACE(test.codes);
      // A new infobase per case keeps records and definitions of the previous case out of the
      // exported records.
      CreateEmptyInfobase();
      EXPECT_EQ(ImportCodes(definitions + test.codes, test.options), test.results);
      EXPECT_EQ(TakeLogMessages(), test.log);
      EXPECT_EQ(ExportRecords(), test.records);
    }
  }
};

// The style refers to the level before the level is renamed, so the reference has to follow the
// rename rather than keep the old name.
TEST_F(WriterTest, RenamedLevelStillFollowsStyle) {
  ImportCodes("ADD_LEVEL('X') DEFINE_PARA_STYLE('P', {nextKind=1 nextName='X'}) RENAME_LEVEL('X', 'Y')");
  EXPECT_THAT(ExportCodes(), HasSubstr("nextName='Y'"));
}

// Covers how records begin and end, and what becomes of codes that are not allowed where they
// stand. An infobase without any written record still exports one empty RECORD_NEW. Text before
// the first record is refused with 101.
TEST_F(WriterTest, Records) {
  // EmptyRec decides about empty records: without it they stay, with 0 they vanish, and with 2
  // they become an END_PARA. DISABLE nests: after two of them 'b' is still dropped behind the
  // first ENABLE, 'c' is stored behind the second, and the third has no effect. A new pen ends the
  // previous one, and what is open at the end of a record is closed in reverse order, here first
  // the pen and then the style. CHAR_ATTR_FLAGS accumulate, so size=100 keeps bold=1.
  Check({
      {"", "RECORD_NEW"},
      {"'a' CHARFORMAT({bold=1})", "RECORD_NEW", "TEXT=101 CHARFORMAT=101", "Record not Open, code 1056"},
      {"RECORD_NEW RECORD_NEW 'a' RECORD_NEW", "RECORD_NEW RECORD_NEW 'a' RECORD_NEW"},
      {"RECORD_NEW RECORD_NEW 'a' END_PARA RECORD_NEW 'b'", "RECORD_NEW 'a' END_PARA RECORD_NEW 'b'", "", "",
       "{Options:EmptyRec=0}"},
      {"RECORD_NEW RECORD_NEW 'a'", "RECORD_NEW END_PARA 'a'", "", "", "{Options:EmptyRec=2}"},
      {"RECORD_NEW 'a' RECORD_NEW 'b' RECORD_NEW('H') 'c'",
       "RECORD_NEW 'a' END_PARA PARA_PROXIMITY 'b' RECORD_NEW('H') 'c'", "", "",
       "{Options:RecNewRemap=1007}"},
      {"REMAP_RECORD_NEW(-, RECORD_NEW) RECORD_NEW 'a' RECORD_NEW 'b'", "RECORD_NEW 'a' RECORD_NEW 'b'"},
      {"NEW_LINE NEW_LINE 'a' NEW_LINE NEW_LINE RECORD_NEW('H') 'b' NEW_LINE 'c'",
       "RECORD_NEW 'a' END_LINE RECORD_NEW('H') 'b' RECORD_NEW 'c'"},
      {"RECORD_NEW 'a' PAGE_BREAK PAGE_BREAK PAGE_BREAK", "RECORD_NEW 'a' PAGE_BREAK", "",
       "Page break was ignored because not allowed at current location."},
      {"RECORD_NEW DISABLE DISABLE 'a' ENABLE 'b' ENABLE 'c' ENABLE 'd'", "RECORD_NEW 'cd'"},
      {"RECORD_NEW GENERATE(-, 1) END_HEADER GENERATE JUMPDEST 1155", "RECORD_NEW",
       "GENERATE=101 END_HEADER=101 GENERATE=105 JUMPDEST=104 =107",
       "ulNum required in TF code TF_GENERATE\nPtr required in TF code TF_JUMPDEST"},
      {"RECORD_NEW PEN('Red') CHAR_STYLE('C') 'a' PEN('Blue') 'b' RECORD_NEW 'c' CHAR_STYLE('None')",
       "RECORD_NEW PEN('Red') CHAR_STYLE('C') 'a' END_PEN('Red') PEN('Blue') 'b' END_PEN('Blue') "
       "END_CHAR_STYLE('C') RECORD_NEW 'c'",
       "CHAR_STYLE=5", "Character Style 'None' Not defined in infobase"},
      {"RECORD_NEW FIELD('None') 'a' END_FIELD('None') END_FIELD('No')", "RECORD_NEW 'a'",
       "FIELD=5 END_FIELD=5 END_FIELD=5",
       "Field 'None' Not defined in infobase\nField 'No' Not defined in infobase"},
      {"RECORD_NEW CHAR_ATTR_FLAGS({bold=1}) 'a' CHAR_ATTR_FLAGS({size=100}) 'b'",
       "RECORD_NEW CHARFORMAT({bold=1}) 'a' CHARFORMAT({bold=1 size=100}) 'b' CHARFORMAT({})"},
  });
  // The last case above left its records behind, so this part needs an infobase of its own.
  CreateEmptyInfobase();
  // A long comment is split, not cut: 5000 characters become pieces of 4096 and 904.
  ImportCodes("RECORD_NEW COMMENT('" + std::string(5000, 'c') + "')");
  EXPECT_EQ(ExportRecords(),
            "RECORD_NEW COMMENT('" + std::string(4096, 'c') + "') COMMENT('" + std::string(904, 'c') + "')");
}

// A heading record with more than one paragraph needs marks that tell where its heading begins and
// ends. The writer adds them if the source has none, so that the heading is the first paragraph. A
// record with a single paragraph gets no marks.
TEST_F(WriterTest, Headings) {
  // Marks from the source take precedence. If it gives only the start mark 1, the end mark 2 goes
  // to the end of the record, behind 'b', and not to the first END_PARA. A record takes one level:
  // the first APPLY_LEVEL counts and a second one is logged and ignored. An unknown level yields
  // 112, but the record is still written, at the normal level.
  Check({
      {"RECORD_NEW('H') 'a' END_PARA 'b'",
       "CUSTOM_HEADING RECORD_NEW('H') CUSTOM_HEADING(-, 1) 'a' CUSTOM_HEADING(-, 2) END_PARA 'b'"},
      {"CUSTOM_HEADING RECORD_NEW('H') 'a' CUSTOM_HEADING(-, 1) 'b' CUSTOM_HEADING(-, 2) 'c'",
       "CUSTOM_HEADING RECORD_NEW('H') 'a' CUSTOM_HEADING(-, 1) 'b' CUSTOM_HEADING(-, 2) 'c'"},
      {"CUSTOM_HEADING RECORD_NEW('H') CUSTOM_HEADING(-, 1) 'a' END_PARA 'b'",
       "CUSTOM_HEADING RECORD_NEW('H') CUSTOM_HEADING(-, 1) 'a' END_PARA 'b' CUSTOM_HEADING(-, 2)"},
      {"RECORD_NEW ADD_LEVEL('Late') APPLY_LEVEL('Late') 'a' APPLY_LEVEL('H')", "RECORD_NEW('Late') 'a'", "",
       "Level already applied to record.  Level 'H' was ignored."},
      {"RECORD_NEW('None') CUSTOM_HEADING(-, 1) 'a'", "RECORD_NEW 'a'", "RECORD_NEW=112",
       "Level None Does not exist; Defaulting to Normal Level.\nLevel is required for custom heading."},
      {"RENAME_LEVEL('H', 'Part') RECORD_NEW('Part') 'a'", "RECORD_NEW('Part') 'a'"},
      // The note in this heading contains a whole paragraph. Its end must not end the heading.
      {"RECORD_NEW('H') 'a' NOTE 'n' END_PARA END_NOTE 'b' END_PARA 'c'",
       "CUSTOM_HEADING RECORD_NEW('H') CUSTOM_HEADING(-, 1) 'a' NOTE({title='Note' width=2880 height=2880 "
       "field='Note'}) 'n' END_PARA END_NOTE 'b' CUSTOM_HEADING(-, 2) END_PARA 'c'"},
  });
}

// The writer completes tables: it adds missing rows, cells, breaks and the END_TABLE, whether the
// source marks cells with BEGIN_CELL or just separates them with COLBRK and ROWBRK.
TEST_F(WriterTest, Tables) {
  // The first table has five rows, two of them without cells; these are left out, so three are
  // stored. A RECORD_NEW inside a table becomes an END_PARA, because the record must not end
  // there. In the third table the cells are given by BEGIN_CELL, so the writer makes the COLBRK
  // itself and refuses that of the source with 107. The last table has one column width, so its
  // second cell is refused and 'b' joins 'a'.
  Check({
      // In these tables, some rows are completely covered by cells from above: in the middle, and at the end.
      {"RECORD_NEW BEGIN_TABLE BEGIN_ROW BEGIN_CELL(-, 0x20000) 'a' BEGIN_CELL(-, 0x10000) 'b' BEGIN_ROW "
       "BEGIN_ROW BEGIN_CELL(-, 0x20000) 'c' BEGIN_ROW BEGIN_CELL(-, 0x10000) 'd' BEGIN_ROW END_TABLE",
       "RECORD_NEW BEGIN_TABLE(-, 0x7001) BEGIN_ROW BEGIN_CELL(-, 0x20000) 'a' COLBRK(-, 0x20000) "
       "BEGIN_CELL(-, 0x10000) 'b' ROWBRK BEGIN_ROW BEGIN_CELL(-, 0x20000) 'c' ROWBRK BEGIN_ROW "
       "BEGIN_CELL(-, 0x10000) 'd' END_TABLE"},
      {"RECORD_NEW 'x' BEGIN_TABLE 'a' COLBRK 'b' RECORD_NEW 'c' ROWBRK 'd' END_TABLE({gap=5})",
       "RECORD_NEW 'x' END_PARA BEGIN_TABLE({gap=5}, 0x7001) BEGIN_ROW BEGIN_CELL 'a' COLBRK BEGIN_CELL 'b' "
       "END_PARA 'c' ROWBRK BEGIN_ROW BEGIN_CELL 'd' END_TABLE({gap=5})"},
      {"RECORD_NEW BEGIN_TABLE(-, 0x2000) BEGIN_ROW(-, 1) BEGIN_CELL({height=9}, 0x2000000) 'a' COLBRK "
       "BEGIN_CELL 'b'",
       "RECORD_NEW BEGIN_TABLE(-, 0x7003) BEGIN_ROW(-, 1) BEGIN_CELL({height=9}, 0x2000001) 'a' "
       "COLBRK({height=9}, 0x2000001) BEGIN_CELL(-, 1) 'b' END_TABLE",
       "COLBRK=107"},
      {"RECORD_NEW BEGIN_TABLE({columns=[7]}) BEGIN_CELL 'a' BEGIN_CELL 'b' APPLY_LEVEL('H') END_TABLE "
       "COLBRK",
       "RECORD_NEW BEGIN_TABLE({columns=[7]}, 0x7000) BEGIN_ROW BEGIN_CELL 'ab' END_TABLE({columns=[7]})",
       "BEGIN_CELL=101 APPLY_LEVEL=101 COLBRK=101",
       "2 is too many table columns.  Max is 1.  Data appended to last cell.\nCannot apply level in a table. "
       " Apply before or after table.  Level 'H' was ignored."},
  });
}

// If a link, popup or note is refused, its text stays in the record, and an end code without an
// open counterpart returns 101. Starting a link ends the one before it.
TEST_F(WriterTest, LinksPopupsAndNotes) {
  // Missing properties are filled in, such as the title and the size 2880 by 2880. At the end of a
  // record an open note is closed too, after the character style that was opened inside it.
  Check({
      {"RECORD_NEW PROGRAM_LINK({command='%@ http://a'}) 'a' END_LINK END_LINK",
       "RECORD_NEW WWW_URL_LINK('http://a', 'Program') 'a' END_LINK", "END_LINK=101"},
      {"RECORD_NEW JUMP_LINK({style='None' destination='d'}) 'a' END_LINK DATA_LINK('gone') 'b'",
       "RECORD_NEW 'ab'", "JUMP_LINK=112 END_LINK=101 DATA_LINK=112",
       "Link Style 'None' Not defined in infobase\nData object 'gone' Not defined in infobase"},
      {"RECORD_NEW JUMP_LINK({style='Inter Infobase Jump' destination='d' locator='b.tav'}) 'a' "
       "ENDNOTE_LINK({query='x'}) 'b'",
       "RECORD_NEW JUMP_LINK({style='Jump' destination='d' infobaseId=#0 locator='b.tav'}) 'a' END_LINK "
       "ENDNOTE_LINK({title='End Note' width=2880 height=2880 query='x'}, 'End Note') 'b' END_LINK"},
      // These popups and notes are rejected. Their text becomes part of the surrounding text, and the codes
      // that would end them have no effect.
      {"RECORD_NEW POPUP_LINK 'a' NOTE 'b' END_NOTE POPUP_LINK({style='None'}) 'c' START_LINK_TEXT "
       "END_NAMED_POPUP 'd' START_LINK_TEXT 'e'",
       "RECORD_NEW POPUP_LINK({style='Popup' title='Popup' width=2880 height=2880 field='Popup'}) 'abcd' "
       "START_LINK_TEXT 'e' END_LINK",
       "NOTE=103 END_NOTE=101 POPUP_LINK=112 START_LINK_TEXT=101 END_NAMED_POPUP=101",
       "Link Style 'None' Not defined in infobase"},
      {"RECORD_NEW NOTE({title='t' width=1 height=2 field='F'}) 'a' END_NOTE NOTE 'b' END_NOTE",
       "RECORD_NEW NOTE({title='t' width=1 height=2 field='F'}) 'a' END_NOTE 'b'", "NOTE=101 END_NOTE=101"},
      {"RECORD_NEW NOTE CHAR_STYLE('C') 'open'",
       "RECORD_NEW NOTE({title='Note' width=2880 height=2880 field='Note'}) CHAR_STYLE('C') 'open' "
       "END_CHAR_STYLE('C') END_NOTE"},
  });
}

// 30000 characters must be stored whole, whereas 60000 are refused with result 1. The refusal
// concerns only that link, so the import goes on.
TEST_F(WriterTest, StoresLongScriptsAndContinuesAfterTooLongOne) {
  const std::string script(30000, 's');
  EXPECT_EQ(
      ImportCodes("RECORD_NEW SCRIPT_LINK('" + script + "') 'a' SCRIPT_LINK('" + script + script + "') 'b'"),
      "SCRIPT_LINK=1");
  EXPECT_THAT(TakeLogMessages(), testing::StartsWith("Record Write: Link, "));
  // The refused link has still ended the first one, and its text 'b' follows as plain text.
  EXPECT_EQ(ExportRecords(), "RECORD_NEW SCRIPT_LINK('" + script + "', 'Script') 'a' END_LINK 'b'");
}

// The old form '[Group g: a]' is rewritten as '([Group g]a)'. A query that cannot be encoded is
// logged and its link left out, but 'b' stays.
TEST_F(WriterTest, ConvertsOldQueriesAndReportsInvalidOnes) {
  ImportCodes("RECORD_NEW QUERY_LINK({query='[Group g: a]'}) 'a' QUERY_LINK({query='[CQC:Nobody]b'}) 'b'");
  EXPECT_THAT(TakeLogMessages(), HasSubstr("Cannot encode Query \"[CQC:Nobody]b\""));
  EXPECT_EQ(ExportRecords(), "RECORD_NEW QUERY_LINK({style='Query' query='([Group g]a)'}) 'a' END_LINK 'b'");
}

// The German keywords are recognized and come out in English, so the stored query doesn't depend
// on the language of the source.
TEST_F(WriterTest, AcceptsQueriesInOtherLanguages) {
  ImportCodes(
      "RECORD_NEW QUERY_LINK({query='[Gruppe g] oder a'}) 'a' END_LINK QUERY_LINK({query='a oder b'}) 'b'");
  EXPECT_EQ(TakeLogMessages(), "");
  EXPECT_EQ(ExportRecords(),
            "RECORD_NEW QUERY_LINK({style='Query' query='[Group g] or a'}) 'a' END_LINK "
            "QUERY_LINK({style='Query' query='a or b'}) 'b' END_LINK");
}

// Without a mode, an existing definition wins. In the second import, mode 1 replaces it and mode 2
// appends to it.
TEST_F(WriterTest, KeepsDefinitionsUnlessModeReplacesThem) {
  const std::string first =
      "TITLE('a\\x09b') AUTHOR 'A' END_RESOURCE HEADER 'h' END_HEADER DEFINE_CHAR_STYLE('C', "
      "{char={bold=1}}) DEFINE_FIELD('F', {type=1}) ";
  // The second copy of the title, author and header is refused with 4. As the refused AUTHOR and
  // HEADER open nothing, their text and end codes fail with 101, like the extra END_RESOURCE at
  // the end. The style and the field are repeated unchanged and raise no error.
  EXPECT_EQ(ImportCodes(first + first + "END_RESOURCE"),
            "TITLE=4 AUTHOR=4 TEXT=101 END_RESOURCE=101 HEADER=4 TEXT=101 END_HEADER=101 END_RESOURCE=101");
  // The tab in the title has become a space.
  EXPECT_THAT(ExportCodes(),
              HasSubstr("TITLE('a b') AUTHOR 'A' END_RESOURCE(-, AUTHOR) HEADER 'h' END_HEADER"));
  // AUTHOR has mode 2, so 'B' is added to 'A', and its END_PARA is stored as END_LINE. TITLE,
  // HEADER and the style have mode 1 and lose their old content. The field is refused with 4 even
  // though its type is the same.
  EXPECT_EQ(
      ImportCodes("TITLE('t', 1) AUTHOR(-, 2) END_PARA 'B' TAB HARD_SPACE '\\xE4' END_RESOURCE HEADER(-, 1) "
                  "GENERATE(-, 2) END_HEADER "
                  "DEFINE_CHAR_STYLE('C', {mode=1 char={italic=1}}) DEFINE_FIELD('F', {mode=1 type=1})"),
      "HARD_SPACE=101 DEFINE_FIELD=4");
  const std::string codes = ExportCodes();
  EXPECT_THAT(codes, HasSubstr("TITLE('t') AUTHOR 'A' END_LINE 'B' TAB '\\xE4' END_RESOURCE(-, AUTHOR) "
                               "HEADER GENERATE(-, 2) END_HEADER"));
  // Replacing a style drops its old properties: bold=1 is gone instead of being merged with
  // italic=1.
  EXPECT_THAT(codes, HasSubstr("DEFINE_CHAR_STYLE('C', {char={italic=1}})"));
}

// Field names are compared without regard to case, so 'f' and 'F' are the same field. Two
// conflicting definitions of it give one warning, and 'N', whose type agrees, gives none.
TEST_F(WriterTest, WarnsOnceIfFieldKeepsItsType) {
  ImportCodes("DEFINE_FIELD('F', {type=1}) DEFINE_FIELD('N', {type=2})");
  TakeLogMessages();
  ImportCodes("DEFINE_FIELD('f', {type=2}) DEFINE_FIELD('F', {type=3}) DEFINE_FIELD('N', {type=2})");
  const std::string messages = TakeLogMessages();
  EXPECT_THAT(messages, testing::StartsWith("The field 'f' was already defined with a different type"));
  // Messages are joined by line feeds, so a text without one is a single message.
  EXPECT_EQ(messages.find('\n'), messages.npos);
}

// Here the conflicting type comes from the master of a new edition and not from an earlier import
// into the same infobase.
TEST_F(WriterTest, WarnsIfFieldOfNewEditionKeepsTypeOfMaster) {
  ImportCodes("DEFINE_FIELD('F', {type=1}) DEFINE_FIELD('N', {type=2})");
  Save();
  ReopenInfobase();
  // Creating the edition overwrites infobase_, so the master's handle has to be kept for closing
  // it at the end.
  tagTAV* const master = infobase_;
  auto options = flt::NewRecord<tagTAVCREATEOPTIONSA>();
  options.flags = TAVCREATE_DEFINITIONS | TAVCREATE_CONTINUE;
  options.master = master;
  // From here on, infobase_ is the new edition, and ImportCodes writes to that.
  ASSERT_EQ(Tav_CreateInfobaseA(tool_.manager, "next.tav", &options, &infobase_), TAV_OK) << Tav_GetErrorA();
  TakeLogMessages();
  ImportCodes("DEFINE_FIELD('F', {type=2}) DEFINE_FIELD('N', {type=2}) DEFINE_FIELD('New', {type=3})");
  const std::string messages = TakeLogMessages();
  EXPECT_THAT(messages, testing::StartsWith("The field 'F' was already defined with a different type"));
  EXPECT_EQ(messages.find('\n'), messages.npos);
  Tav_CloseInfobase(master);
}

// 'x' is refused with 113 because level names that differ only in case are the same.
TEST_F(WriterTest, MapsNewLevelsToExistingOnes) {
  EXPECT_EQ(ImportCodes("ADD_LEVEL('X') ADD_LEVEL('Y') ADD_LEVEL('x')"), "ADD_LEVEL=113");
  // With MergeLevels=1, new levels are matched to existing ones by position and not by name: 'B'
  // becomes 'X' and 'A' becomes 'Y'. 'C' is the third, has no counterpart, and is added.
  ImportCodes("ADD_LEVEL('B') ADD_LEVEL('A') ADD_LEVEL('C') RECORD_NEW('A') RECORD_NEW('B') RECORD_NEW('C')",
              "{Options:MergeLevels=1}");
  EXPECT_THAT(ExportCodes(), testing::StartsWith("ADD_LEVEL('X') ADD_LEVEL('Y') ADD_LEVEL('C') END_LIST"));
  // The last RECORD_NEW was there before: the first import wrote no records, and a later import
  // puts its records in front of the existing ones.
  EXPECT_EQ(ExportRecords(), "RECORD_NEW('Y') RECORD_NEW('X') RECORD_NEW('C') RECORD_NEW");
}

// Each call works on the infobase that the previous one left, so the order of the three
// expectations matters.
TEST_F(WriterTest, KeepsFormatOfExistingLevels) {
  ImportCodes("ADD_LEVEL('X') DEFINE_LEVEL_STYLE('X', {char={size=300}}) RECORD_NEW('X') 'a'");
  // Imports the codes and returns the first size printed behind the definition of 'X'. The 8
  // characters are the length of a value such as "size=300".
  const auto size = [&](const std::string& codes) {
    ImportCodes(codes, "{Options:Target=3}");
    const std::string all = ExportCodes();
    return all.substr(all.find("size=", all.find("DEFINE_LEVEL_STYLE('X'")), 8);
  };
  EXPECT_EQ(size("DEFINE_LEVEL_STYLE('X', {char={size=200}}) RECORD_NEW('X') 'b'"), "size=300");
  // This import has no records, only definitions, and such an import does change the existing
  // level.
  EXPECT_EQ(size("DEFINE_LEVEL_STYLE('X', {char={size=400}})"), "size=400");
  // With records, it takes mode=1 to replace the format.
  EXPECT_EQ(size("DEFINE_LEVEL_STYLE('X', {mode=1 char={size=200}}) RECORD_NEW('X') 'b'"), "size=200");
}

// The three imports go into the same infobase. The first sets the size to 300, the second has
// Target=3 and must leave it alone, and the third runs without options and replaces the format, so
// that 300 doesn't survive.
TEST_F(WriterTest, OnlyFirstImportChangesNormalLevel) {
  const auto import = [&](const std::string& format, const char* options) {
    ImportCodes("DEFINE_LEVEL_STYLE(-, {mode=3 char={" + format + "}}) RECORD_NEW 'a'", options,
                [](void*, uint32_t, uintptr_t, uintptr_t) { return 1; });
    const std::string all = ExportCodes();
    return all.substr(all.find("size=", all.find("DEFINE_LEVEL_STYLE(")), 8);
  };
  EXPECT_EQ(import("size=300", ""), "size=300");
  EXPECT_EQ(import("size=400", "{Options:Target=3}"), "size=300");
  EXPECT_EQ(import("bold=1", ""), "size=200");  // the user has deleted the first document
}

// The first record, at level 'X', comes from a source that says nothing about the normal level, so
// the decision is still open for the next one. That sets 300, and the later 400 must not override
// it. The two variants address the normal level without a name and by its name.
TEST_F(WriterTest, FirstSourceThatDefinesNormalLevelDecides) {
  const std::string word = "DEFINE_LEVEL_STYLE(-, {mode=3 char={size=300}}) RECORD_NEW ",
                    laterWord = "DEFINE_LEVEL_STYLE(-, {mode=3 char={size=400}}) RECORD_NEW ",
                    page = "DEFINE_LEVEL_STYLE('Normal Level', {char={size=300}}) RECORD_NEW ",
                    heading = "ADD_LEVEL('X') RECORD_NEW('X') 'a' ";
  for (const std::string& codes : {heading + word + laterWord, heading + page + laterWord}) {
    ImportCodes(codes);
    const std::string all = ExportCodes();
    EXPECT_EQ(all.substr(all.find("size=", all.find("DEFINE_LEVEL_STYLE('Normal Level'")), 8), "size=300")
        << codes;
  }
}

// Header and footer are treated as a pair: an import that replaces one of them also removes the
// other.
TEST_F(WriterTest, OnlyImportsIntoEmptyInfobasesReplaceHeaderAndFooter) {
  const auto import = [&](const char* codes, const char* options) {
    ImportCodes(codes, options, [](void*, uint32_t, uintptr_t, uintptr_t) { return 1; });
    return ExportCodes();
  };
  ImportCodes("HEADER 'old' END_HEADER FOOTER 'old' END_FOOTER");
  EXPECT_THAT(import("HEADER 'new' END_HEADER", "{Options:Target=2}"),
              HasSubstr("HEADER 'old' END_HEADER FOOTER 'old' END_FOOTER"));
  // An import without header and footer codes leaves both as they are, even without the Target
  // option.
  EXPECT_THAT(import("RECORD_NEW 'a'", ""), HasSubstr("HEADER 'old' END_HEADER FOOTER 'old' END_FOOTER"));
  // Of two footers in one import the first is kept. The old header disappears although this import
  // has none of its own.
  const std::string replaced = import("FOOTER 'new' END_FOOTER FOOTER 'later' END_FOOTER", "");
  EXPECT_THAT(replaced, HasSubstr("FOOTER 'new' END_FOOTER"));
  EXPECT_THAT(replaced, testing::Not(HasSubstr("HEADER")));
}

// Tests imports while another user has the same infobase open.
class SharedInfobaseTest : public WriterTest {
 protected:
  // The values are indexes into the list of steps passed to the other process, so both must have
  // the same order.
  enum Step { kOpen, kAddDefinitions, kSave, kChangeDefinitions };

  // Saves a few definitions, lets the other process open the infobase, and only then reopens it
  // here, so that each test starts with two users.
  SharedInfobaseTest() {
    ImportCodes(
        "ADD_LEVEL('X') DEFINE_PARA_STYLE('P', {}) DEFINE_CHAR_STYLE('C', {}) DEFINE_FIELD('G', {type=1})");
    Save();
    // The steps run in the other process, which needs a session of its own. What it assigns to
    // tool_.manager and infobase_ there doesn't change these members in the test's process.
    const auto open = [this] {
      Tav_CreateSession(&tool_.manager);
      return Tav_OpenInfobaseA(tool_.manager, path_.c_str(), nullptr, &infobase_);
    };
    // Adds definitions without saving them, which leaves them in use by the other user. 'Web',
    // 'Popup' and 'Note' are names that the writer itself uses for links and notes without a style
    // or field; the other names are for definitions that a test imports explicitly.
    const auto addDefinitions = [this]() -> int {
      // The first member holds the size of the structure; the others stay zero.
      constexpr tagTAVCHARA kNoFormat{sizeof kNoFormat};
      for (const char* style : {"Web", "Popup", "S"})
        if (const int result = Tav_AddLinkStyleA(infobase_, style, &kNoFormat, nullptr, nullptr))
          return result;
      for (const char* field : {"Note", "Popup", "F"})
        if (const int result = Tav_AddFieldA(infobase_, field, 1, 0, &kNoFormat, 0, nullptr, nullptr))
          return result;
      tagTAVID id;
      // The chain stops at the first failure. It yields 0 or 1 and not the error number, which is
      // enough for a comparison with TAV_OK.
      return Tav_AddDestinationA(infobase_, "j", nullptr, &id) ||
             CreateEmptyObject(infobase_, kHandlerObjectsClass, "p", &id) ||
             CreateEmptyObject(infobase_, kDataClass, "d", &id);
    };
    // Saving is a step of its own, so that a test can choose whether the additions are still
    // pending or already stored.
    const auto save = [this] { return Tav_CommitA(infobase_, nullptr, nullptr); };
    // Renaming an item to the same name locks it like any other change.
    const auto changeDefinitions = [this]() -> int {
      return Tav_RenameLevelA(infobase_, "X", "X") || Tav_RenameParaStyleA(infobase_, "P", "P") ||
             Tav_RenameCharStyleA(infobase_, "C", "C") || Tav_RenameFieldA(infobase_, "G", "G");
    };
    otherUser_.emplace(platform::TestProcess::Steps{open, addDefinitions, save, changeDefinitions});
    EXPECT_EQ(otherUser_->RunStep(kOpen), TAV_OK);
    ReopenInfobase();
  }

  // Optional, so that a test can end the other user early with reset().
  std::optional<platform::TestProcess> otherUser_;
};

// ADD_LEVEL itself succeeds; the error comes when a record uses the level. After that the import
// stays stopped, so even the plain record 'b' is refused. A new import that uses just the existing
// level 'X' works again.
TEST_F(SharedInfobaseTest, RejectsNewLevels) {
  EXPECT_EQ(ImportCodes("ADD_LEVEL('Y') RECORD_NEW('Y') 'a' RECORD_NEW 'b'"),
            "RECORD_NEW=-920 TEXT=-920 RECORD_NEW=-920 TEXT=-920 => -920");
  EXPECT_EQ(TakeLogMessages(), flt::GetMessageText(msg::kNewLevelsNeedInfobaseAlone));
  EXPECT_EQ(ImportCodes("ADD_LEVEL('X') RECORD_NEW('X') 'c'"), "");
  EXPECT_THAT(ExportRecords(), testing::AllOf(HasSubstr("RECORD_NEW('X') 'c'"), Not(HasSubstr("'b'"))));
}

// A reader can ask for a level before it writes a heading. 'Y' is rejected although no record has
// used it yet.
TEST_F(SharedInfobaseTest, TellsReadersWhichLevelsItRejects) {
  InfobaseWriter writer(Start(), infobase_, nullptr, nullptr);
  writer.WriteCode({TF_RECORD_NEW});
  writer.WriteCode({TF_ADD_LEVEL, "Y"});
  EXPECT_FALSE(session_.acceptsLevel("Y"));
  EXPECT_TRUE(session_.acceptsLevel("X"));
}

// The check has to answer whether a level could be created without taking the infobase for itself.
TEST_F(SharedInfobaseTest, ChecksLevelsWithoutCreatingThem) {
  // This process doesn't open the infobase yet. If it did, the infobase would still have a second
  // user when 'Y' is checked after otherUser_ has gone.
  platform::TestProcess thirdUser({[this] {
    Tav_CreateSession(&tool_.manager);
    return Tav_OpenInfobaseA(tool_.manager, path_.c_str(), nullptr, &infobase_);
  }});
  const auto check = [&](const char* options, const char* level) {
    InfobaseWriter writer(Start(options), infobase_, nullptr, nullptr);
    writer.WriteCode({TF_ADD_LEVEL, "Y"});
    writer.WriteCode({TF_ADD_LEVEL, "Z"});
    return session_.checkLevel(level);
  };
  EXPECT_EQ(check("", "X"), 0);
  EXPECT_EQ(check("", "Y"), TFERR_IN_USE);
  // The new levels replace the existing ones, so "Y" becomes "X".
  EXPECT_EQ(check("{Options:MergeLevels=1}", "Y"), 0);
  // 'Z' is the second new level, but 'X' is the only existing one, so 'Z' would have to be
  // created.
  EXPECT_EQ(check("{Options:MergeLevels=1}", "Z"), TFERR_IN_USE);
  otherUser_.reset();
  EXPECT_EQ(check("", "Y"), 0);
  // Opening succeeds only if the check before it has not locked the infobase against other users.
  EXPECT_EQ(thirdUser.RunStep(0), TAV_OK);
}

// Without records there is no code at which to stop, so the error appears just in the result of
// the whole import.
TEST_F(SharedInfobaseTest, RejectsDefinitionFilesWithNewLevels) {
  EXPECT_EQ(ImportCodes("ADD_LEVEL('X') ADD_LEVEL('Y')"), " => -920");
  EXPECT_EQ(TakeLogMessages(), flt::GetMessageText(msg::kNewLevelsNeedInfobaseAlone));
  EXPECT_EQ(ImportCodes("ADD_LEVEL('X')"), "");
}

// The new levels alone don't stop the import. 'a' and 'b' are stored, and the first record that
// uses 'Y' ends it. The empty record at the end of the export was there before.
TEST_F(SharedInfobaseTest, StopsAtFirstHeadingWithNewLevel) {
  EXPECT_EQ(
      ImportCodes("ADD_LEVEL('Y') ADD_LEVEL('Z') RECORD_NEW 'a' RECORD_NEW('X') 'b' RECORD_NEW('Y') 'c'"),
      "RECORD_NEW=-920 TEXT=-920 => -920");
  EXPECT_EQ(TakeLogMessages(), flt::GetMessageText(msg::kNewLevelsNeedInfobaseAlone));
  EXPECT_EQ(ExportRecords(), "RECORD_NEW 'a' RECORD_NEW('X') 'b' RECORD_NEW");
}

// Filters for Rich Text rename the levels that a document uses, and remove the others.
TEST_F(SharedInfobaseTest, RenamesAndRemovesLevelsThatCannotBeCreated) {
  const std::string codes = "DEFINE_LEVEL_STYLE('0', {}) DEFINE_LEVEL_STYLE('1', {}) RECORD_NEW 'a' ";
  // DEFINE_LEVEL_STYLE brings in the levels '0' and '1', but after the renaming and removal none
  // of them is left to be created, so the import succeeds.
  EXPECT_EQ(ImportCodes(codes + "RENAME_LEVEL('0', 'Y') REMOVE_LEVEL('Y') REMOVE_LEVEL('1')"), "");
  EXPECT_EQ(TakeLogMessages(), "");
  // Here 'Y' is applied to a record, so it would have to be created, which is refused.
  EXPECT_EQ(ImportCodes(codes + "RENAME_LEVEL('0', 'Y') RECORD_NEW APPLY_LEVEL('Y')"),
            "APPLY_LEVEL=-920 => -920");
}

// The other user's additions are pending, so the import can neither use nor repeat them. If the
// definition comes before the first record, the whole import stops with -901.
TEST_F(SharedInfobaseTest, RejectsDefinitionsThatOtherUserIsAdding) {
  ASSERT_EQ(otherUser_->RunStep(kAddDefinitions), TAV_OK);
  for (const std::string definition : {"DEFINE_LINK_STYLE('S', {})", "DEFINE_FIELD('F', {type=1})"}) {
    EXPECT_THAT(ImportCodes(definition + " RECORD_NEW 'a'"), testing::EndsWith("TEXT=-901 => -901"));
    EXPECT_THAT(TakeLogMessages(), HasSubstr("has saved. The requested item is in use by user"));
    // Once a record has been written, the same definition fails alone with 13 and the import
    // itself reports no error.
    EXPECT_THAT(ImportCodes("RECORD_NEW 'b' " + definition), testing::EndsWith("=13"));
  }
}

// An item locked by another user can still be used: the record at 'X' and the character style are
// accepted in both modes, although changing the format of 'X' is refused with 4.
TEST_F(SharedInfobaseTest, UsesExistingDefinitionsThatOtherUserIsChanging) {
  ASSERT_EQ(otherUser_->RunStep(kChangeDefinitions), TAV_OK);
  const auto importWithMode = [&](const std::string& mode) {
    return ImportCodes("DEFINE_PARA_STYLE('P', {" + mode + "}) DEFINE_CHAR_STYLE('C', {" + mode +
                       "}) DEFINE_FIELD('G', {type=1 " + mode + "}) DEFINE_LEVEL_STYLE('X', {" + mode +
                       "}) RECORD_NEW('X') CHAR_STYLE('C') 'a'");
  };
  EXPECT_EQ(importWithMode("mode=3"), "DEFINE_LEVEL_STYLE=4");
  // Mode 1 asks for replacement, so the locked character style and field are refused as well. With
  // mode 3 the existing ones are kept without an error.
  EXPECT_EQ(importWithMode("mode=1"), "DEFINE_CHAR_STYLE=4 DEFINE_FIELD=4 DEFINE_LEVEL_STYLE=4");
}

// For a name that another user is adding, a link style gets a new one such as 'Web (2)', whereas a
// field is left out, which gives one log entry.
TEST_F(SharedInfobaseTest, RenamesLinkStylesAndLeavesOutFieldsThatOtherUserIsAdding) {
  const std::string codes =
      "WWW_URL_LINK('http://a') 'a' END_LINK NOTE 'n' END_NOTE POPUP_LINK 'p' START_LINK_TEXT 'b' "
      "END_LINK";
  ASSERT_EQ(otherUser_->RunStep(kAddDefinitions), TAV_OK);
  EXPECT_EQ(ImportCodes("RECORD_NEW " + codes), "");
  EXPECT_THAT(TakeLog(), testing::ElementsAre(HasSubstr("Field")));
  {
    // This writer starts while the additions are still pending. The block ends its life before the
    // records are exported.
    InfobaseWriter writer(Start(), infobase_, nullptr, nullptr);
    writer.WriteCode({TF_RECORD_NEW});
    // The other user saves after the record has begun but before the links need the styles. The
    // writer must then find the saved 'Web', 'Popup' and 'Note' and use them unchanged.
    ASSERT_EQ(otherUser_->RunStep(kSave), TAV_OK);
    // ImportCodes would start a second writer, so the codes are sent to the open one through a
    // callback that gets it as a void pointer.
    flt::SendPrintedCodes(codes,
                          {[](void* writer, TFCODE code, const void* data, uintptr_t number) {
                             return static_cast<InfobaseWriter*>(writer)->WriteCode({code, data, number});
                           },
                           &writer});
  }
  EXPECT_EQ(TakeLogMessages(), "");
  // The second import comes first here, with the plain names; the first import follows with "(2)"
  // and without the fields.
  EXPECT_EQ(
      ExportRecords(),
      "RECORD_NEW WWW_URL_LINK('http://a', 'Web') 'a' END_LINK NOTE({title='Note' width=2880 height=2880 "
      "field='Note'}) 'n' END_NOTE POPUP_LINK({style='Popup' title='Popup' width=2880 height=2880 "
      "field='Popup'}) 'p' START_LINK_TEXT 'b' END_LINK "
      "RECORD_NEW WWW_URL_LINK('http://a', 'Web (2)') 'a' END_LINK NOTE({title='Note' width=2880 "
      "height=2880}) 'n' END_NOTE POPUP_LINK({style='Popup (2)' title='Popup' width=2880 height=2880}) 'p' "
      "START_LINK_TEXT 'b' END_LINK RECORD_NEW");
}

// References have to follow the new names: the record, the data link and the jump all point to the
// "(2)" versions. JUMPDEST('J') belongs to the destination 'j' despite its case, so both become 'j
// (2)'.
TEST_F(SharedInfobaseTest, RenamesObjectsAndDestinationsThatOtherUserIsAdding) {
  ASSERT_EQ(otherUser_->RunStep(kAddDefinitions), TAV_OK);
  WriteTestFile("file", "Picture p");
  EXPECT_EQ(ImportCodes("DEFINE_BRIXA_OBJECT('p', {file='file' handler='Picture'}) "
                        "DEFINE_CLASS_OBJECT({className='Data' name='d'}, {file='file'}) "
                        "RECORD_NEW BRIXA_OBJECT('p') DATA_LINK('d') 'a' "
                        "JUMP_LINK({destination='j'}) 'b' END_LINK JUMPDEST('J')"),
            "");
  EXPECT_EQ(TakeLogMessages(), "");
  EXPECT_THAT(
      ExportRecords(),
      testing::StartsWith("RECORD_NEW BRIXA_OBJECT('p (2)', {}) DATA_LINK('d (2)', 'Data') 'a' END_LINK "
                          "JUMP_LINK({style='Jump' destination='j (2)'}) 'b' END_LINK JUMPDEST('j (2)')"));
}

TEST_F(WriterTest, RejectsFilesLargerThan4GB) {
  WriteTestFile("film", "");
  // Enlarges the file without writing its contents. The size is 4,294,967,296 bytes, one more than
  // 32 bits can express, and the constant has to be 64 bits wide for the shift to be valid.
  std::filesystem::resize_file("film", uint64_t{1} << 32);
  ImportCodes("DEFINE_CLASS_OBJECT({className='Data' name='d'}, {file='film'})");
  EXPECT_THAT(TakeLogMessages(), testing::HasSubstr("'film' is larger than 4 GB"));
}

// The same definition fails with 100 by itself and succeeds with flags=0x20000, which stores the
// bytes unchanged.
TEST_F(WriterTest, CopiesPicturesThatAreTooLargeToBeDisplayed) {
  WriteTestFile("large", "Picture large");
  const std::string definition = "originalFile='a/b.png' handler='Picture' file='large'";
  EXPECT_EQ(ImportCodes("DEFINE_BRIXA_OBJECT('new', {" + definition + "})"), "DEFINE_BRIXA_OBJECT=100");
  EXPECT_EQ(ImportCodes("DEFINE_BRIXA_OBJECT('p', {flags=0x20000 " + definition +
                        "}) RECORD_NEW BRIXA_OBJECT('p') 'a'"),
            "");
  EXPECT_THAT(ExportCodes(), HasSubstr("originalFile='a/b.png' handler='Picture'"));
  EXPECT_THAT(files_, testing::ElementsAre("Picture large"));
}

// An object may be replaced only after its new content has been accepted; otherwise a failure
// would leave the existing records with a broken object.
TEST_F(WriterTest, ReplacesObjectInPlaceAndKeepsItAfterFailure) {
  WriteTestFile("old", "Picture old"), WriteTestFile("new", "HyperGraphic new"),
      WriteTestFile("bad", "damaged"), WriteTestFile("links", "p");
  // Defines a handler object and a plain data object from the same properties, so each step tests
  // both kinds.
  const auto define = [](const char* block) {
    return std::string("DEFINE_BRIXA_OBJECT('p', {") + block +
           "}) DEFINE_CLASS_OBJECT({className='Data' name='d'}, {" + block + "}) ";
  };
  // The second pair has no mode, and its data object is refused with 113. The third names a
  // missing file and an unknown handler, and the last one has damaged content. After all of them
  // both objects still hold the old bytes.
  EXPECT_EQ(
      ImportCodes(define("file='old' originalFile='a/old.bmp' handler='Picture'") +
                  "RECORD_NEW BRIXA_OBJECT('p') DATA_LINK('d') 'a' " +
                  define("file='new' handler='Picture'") + define("mode=1 file='gone' handler='Nobody'") +
                  "DEFINE_BRIXA_OBJECT('p', {mode=1 file='bad' originalFile='a/b.png' handler='Picture'})"),
      "DEFINE_CLASS_OBJECT=113 DEFINE_BRIXA_OBJECT=100 DEFINE_CLASS_OBJECT=108 DEFINE_BRIXA_OBJECT=100");
  EXPECT_THAT(TakeLogMessages(),
              testing::EndsWith("File not found 'gone'\nPicture Object Handler error: b.png: 100% damaged"));
  EXPECT_EQ(ReadObjectBytes(kHandlerObjectsClass, "p") + ReadObjectBytes(kDataClass, "d"),
            "Picture oldPicture old");

  // The first pair replaces both objects. The second definition of 'p' has flags=0x2000, which
  // adds the text of its file to the stored content instead of replacing it: "HyperGraphic new"
  // becomes "HyperGraphic new p".
  EXPECT_EQ(
      ImportCodes(define("mode=1 file='new' handler='HyperGraphic'") +
                  "DEFINE_BRIXA_OBJECT('p', {mode=1 flags=0x2000 file='links' handler='HyperGraphic'})"),
      "");
  const std::string codes = ExportCodes();
  EXPECT_THAT(files_, testing::ElementsAre("HyperGraphic new", "HyperGraphic new p"));
  EXPECT_THAT(codes, HasSubstr("OK_BRIXA_OBJECT('p', {handler='HyperGraphic'})"));
  // The record was written before the replacement and still refers to 'p' and 'd', so no renamed
  // copies were made.
  EXPECT_THAT(codes, testing::EndsWith("BRIXA_OBJECT('p', {}) DATA_LINK('d', 'Data') 'a' END_LINK"));
}

TEST_F(WriterTest, WarnsOnlyIfRedefinedObjectHasDifferentContent) {
  // The handler stores only the first line of a file, so the object's bytes differ from its file.
  // Nevertheless, the file "same" must be recognized as the same content.
  for (const char* file : {"one", "same"}) WriteTestFile(file, "HyperGraphic q\nmore");
  WriteTestFile("other", "Picture");
  const std::string picture = "DEFINE_BRIXA_OBJECT('p', {handler='HyperGraphic' file='",
                    ole = "DEFINE_OLE_OBJECT('o', {version=512 file='",
                    data = "DEFINE_CLASS_OBJECT({className='Data' name='d'}, {file='";
  // The rows run in this order on one infobase: "one" creates the objects and the others redefine
  // them. For the handler object a difference is only logged, while the other two kinds also
  // return 113.
  const struct {
    const char* file;
    std::string results, messages;
  } kDefinitions[] = {
      {"one", "", ""},
      {"same", "", ""},
      {"other", "DEFINE_OLE_OBJECT=113 DEFINE_CLASS_OBJECT=113",
       "Brixa Objects 'p' Not ReDefined, new def ignored\nOle 'o' Not ReDefined, new def ignored\n"
       "Data 'd' Not ReDefined, new def ignored"}};
  for (const auto& [file, results, messages] : kDefinitions) {
    std::string codes;
    for (const std::string& code : {picture, ole, data}) codes += code + file + "'}) ";
    EXPECT_EQ(ImportCodes(codes), results);
    EXPECT_EQ(TakeLogMessages(), messages);
  }
  // Comparing the content must not leave an additional object behind.
  std::vector<std::string> names;
  ListObjects(infobase_, kHandlerObjectsClass, &names);
  EXPECT_THAT(names, testing::ElementsAre("p"));
}

TEST_F(WriterTest, DifferentPicturesWithSameNameAreError) {
  for (const char* file : {"one", "same"}) WriteTestFile(file, "Picture p");
  WriteTestFile("other", "Picture q");
  const auto define = [](const std::string& file) {
    return "DEFINE_BRIXA_OBJECT('p', {handler='Picture' " + file + "}) ";
  };
  // Mode 1 replaces 'p' with the content of "other", so the last definition agrees with what is
  // stored, and nothing is logged.
  ImportCodes(define("file='one'") + define("file='same'") + define("file='other' mode=1") +
              define("file='other'"));
  EXPECT_EQ(TakeLogMessages(), "");
  // Mode 1 puts "one" back. The different picture with mode=3 and the missing file each give the
  // ordinary warning. The last definition, without a mode, gives the error, which names the file
  // in use and the rejected one.
  ImportCodes(define("file='one' mode=1") + define("file='other' mode=3") + define("file='missing'") +
              define("file='other'"));
  const std::string warning = "Brixa Objects 'p' Not ReDefined, new def ignored\n";
  EXPECT_EQ(TakeLogMessages(),
            warning + warning + flt::GetMessageText(msg::kPicturesWithSameName, {"p", "one", "other"}));
}

// With flags=0x20000, a different object of the same name is neither a conflict nor a replacement:
// it is stored under a new name, and the references of its own import follow.
TEST_F(WriterTest, ObjectsFromInfobasesAreKeptApart) {
  for (const char* file : {"old", "new"}) WriteTestFile(file, std::string("Picture ") + file);
  std::string placed;
  // "old" and "new" are imported twice. The second round must find 'p' and 'p (2)' by their
  // content again instead of creating further copies.
  for (const auto& [file, name] : {std::pair("old", "p"), {"new", "p (2)"}, {"old", "p"}, {"new", "p (2)"}}) {
    const std::string definition = std::string("{flags=0x20000 file='") + file + "' handler='Picture'}) ";
    EXPECT_EQ(ImportCodes("DEFINE_BRIXA_OBJECT('p', " + definition +
                          "DEFINE_CLASS_OBJECT({className='Data' name='p'}, " + definition +
                          "TITLE_PAGE('p', 1) RECORD_NEW BRIXA_OBJECT('p') DATA_LINK('p') 'a' END_LINK"),
              "");
    // Each import puts its records in front of the earlier ones, so the expected text grows at the
    // front.
    placed = std::string("RECORD_NEW BRIXA_OBJECT('") + name + "', {}) DATA_LINK('" + name +
             "', 'Data') 'a' END_LINK " + placed;
  }
  EXPECT_EQ(TakeLogMessages(), "");
  EXPECT_EQ(ExportRecords() + " ", placed);
  EXPECT_THAT(ExportCodes(), HasSubstr("TITLE_PAGE('p (2)')"));
  EXPECT_EQ(ReadObjectBytes(kHandlerObjectsClass, "p (2)") + ReadObjectBytes(kDataClass, "p (2)"),
            "Picture newPicture new");
}

// 'p' is defined twice but counts once; with 'q' that makes 2. Both spellings of the type are
// recognized.
TEST_F(WriterTest, CountsUnsupportedPictures) {
  WriteTestFile("mac", "Picture p");
  const std::string define = "DEFINE_BRIXA_OBJECT('p', {file='mac' type='pct' handler='Picture'}) ";
  ImportCodes(define + define + "DEFINE_BRIXA_OBJECT('q', {file='mac' type='PICT' handler='Picture'})");
  EXPECT_EQ(TakeLogMessages(), flt::GetMessageText(msg::kMacintoshPictures, {2}));
}

// For 'p' the type is taken from the extension of the file, and for 'q' from the explicit
// property. The name of the file itself is not stored.
TEST_F(WriterTest, StoresPictureTypeWithoutFileName) {
  WriteTestFile("TMF7.png", "Picture p"), WriteTestFile("q", "Picture q");
  ImportCodes(
      "DEFINE_BRIXA_OBJECT('p', {file='TMF7.png' handler='Picture'}) "
      "DEFINE_BRIXA_OBJECT('q', {file='q' type='gif' handler='Picture'}) "
      "RECORD_NEW BRIXA_OBJECT('p') BRIXA_OBJECT('q')");
  EXPECT_THAT(ExportCodes(),
              testing::AllOf(HasSubstr("OK_BRIXA_OBJECT('p', {type='png' handler='Picture'})"),
                             HasSubstr("OK_BRIXA_OBJECT('q', {type='gif' handler='Picture'})")));
}

// 'map' refers to 'plan', which is defined after it, so the link cannot be settled when 'map' is
// read. The handler's name is also found in lower case.
TEST_F(WriterTest, ResolvesHypergraphicLinksToLaterObjects) {
  WriteTestFile("map", "HyperGraphic plan"), WriteTestFile("plan", "Picture");
  ImportCodes(
      "DEFINE_BRIXA_OBJECT('map', {file='map' handler='hypergraphic'}) "
      "DEFINE_BRIXA_OBJECT('plan', {file='plan' handler='Picture'})");
  tagTAVID map;
  ASSERT_EQ(Tav_GetObjectIDA(infobase_, kHandlerObjectsClass, "map", &map), TAV_OK);
  EXPECT_EQ(Properties(infobase_, map).Read("FOUND"), "+");
}

TEST_F(WriterTest, StoresOle1ObjectWithoutHandler) {
  // The length is needed because the data contains null characters, at which the string would
  // otherwise end: 2 + 6 + 10 + 5 = 23. Only the last five bytes are stored as the object.
  WriteTestFile("ole", std::string("\1\2Static\0\0\0\0\0\0\0\0\0\0bytes", 23));
  EXPECT_EQ(
      ImportCodes(
          "DEFINE_BRIXA_OBJECT('o', {flags=4 file='ole' handler='Paint'}) RECORD_NEW BRIXA_OBJECT('o')"),
      "");
  const std::string codes = ExportCodes();
  EXPECT_THAT(codes, HasSubstr("OK_OLE_OBJECT('o', {flags=4 type='OLE' version=258})"));
  EXPECT_THAT(codes, testing::EndsWith("RECORD_NEW OLE_OBJECT('o', {})"));
  EXPECT_THAT(files_, testing::ElementsAre("bytes"));
}

// TF_RESERVED_D1 begins a capture and puts its handle into the variable passed to it, and
// TF_RESERVED_D2 ends it. Captured text is not written at once, which is why 'b' comes first in
// the record.
TEST_F(WriterTest, ReplaysCapturedText) {
  InfobaseWriter writer(Start(), infobase_, nullptr, nullptr);
  uintptr_t capture = 0;
  for (const flt::Code& code : {flt::Code{TF_RECORD_NEW},
                                {TF_RESERVED_D1, &capture},
                                {TF_TEXT, "a"},
                                {TF_TAB},
                                {TF_RESERVED_D2},
                                {TF_TEXT, "b"}})
    EXPECT_EQ(writer.WriteCode(code), 0);
  // Two replays write 'a' and the tab twice. TF_RESERVED_D4 then releases the capture, so a later
  // replay with the same handle is refused.
  for (const TFCODE code : {TF_RESERVED_D3, TF_RESERVED_D3, TF_RESERVED_D4})
    EXPECT_EQ(writer.WriteCode({code, nullptr, capture}), 0);
  EXPECT_EQ(writer.WriteCode({TF_RESERVED_D3, nullptr, capture}), TFERR_REFUSED);
  EXPECT_EQ(writer.Close(), 0);
  EXPECT_EQ(ExportRecords(), "RECORD_NEW 'ba' TABS(-, 1) 'a' TABS(-, 1)");
}

// A small capture that is replayed often could make a record enormous. Here 1000 replays of 10 MiB
// would amount to about 10 GB.
TEST_F(WriterTest, LimitsRepeatedTextPerRecord) {
  const std::string text(10 << 20, 'a');
  InfobaseWriter writer(Start(), infobase_, nullptr, nullptr);
  uintptr_t capture = 0;
  for (const flt::Code& code : {flt::Code{TF_RECORD_NEW},
                                {TF_RESERVED_D1, &capture},
                                {TF_TEXT, text.data(), text.size()},
                                {TF_RESERVED_D2}})
    EXPECT_EQ(writer.WriteCode(code), 0);
  // Replays beyond the limit still return 0. The single replay in the second record causes no
  // further message, since the count starts anew with each record.
  for (const int times : {1000, 1}) {
    for (int i = 0; i < times; ++i) EXPECT_EQ(writer.WriteCode({TF_RESERVED_D3, nullptr, capture}), 0);
    EXPECT_EQ(writer.WriteCode({TF_RECORD_NEW}), 0);
  }
  EXPECT_EQ(writer.Close(), 0);
  EXPECT_EQ(TakeLogMessages(), flt::GetMessageText(msg::kTooMuchReplayed, {64}));
}

// The second #70 gets another number above 70, of which the pattern accepts 71 to 79. A requested
// number that is free, such as #50, is used even if it is lower than those before it.
TEST_F(WriterTest, AssignsNewIdIfRequestedOneIsTaken) {
  ImportCodes("RECORD_NEW(-, #70) 'a' RECORD_NEW(-, #70) 'b' RECORD_NEW(-, #50) 'c'");
  EXPECT_THAT(TakeLogMessages(), testing::StartsWith("Duplicate Record ID: "));
  EXPECT_THAT(ExportCodes("RejectDef=1", "RecID=1"),
              testing::MatchesRegex(
                  R"(RECORD_NEW\(-, #70\) 'a' RECORD_NEW\(-, #7[1-9]\) 'b' RECORD_NEW\(-, #50\) 'c')"));
}

// The callback returns 0 at its first call, which stops the import, and 1 afterwards.
TEST_F(WriterTest, StaysStoppedUntilEnabledAndReportsStopOnClose) {
  int tokens = 0;
  InfobaseWriter writer(
      Start(), infobase_,
      [](void* count, uint32_t, uintptr_t, uintptr_t) { return int{++*static_cast<int*>(count) != 1}; },
      &tokens);
  std::vector<int32_t> results;
  for (const TFCODE code : {TF_RECORD_NEW, TF_TAB, TF_TAB, TF_DISABLE, TF_ENABLE, TF_TAB, TF_ENABLE, TF_TAB})
    results.push_back(writer.WriteCode({code}));
  // The first code still succeeds. While stopped, DISABLE and ENABLE are refused too but still
  // counted as a pair, so the first ENABLE doesn't resume the import and the second one does.
  EXPECT_THAT(results, testing::ElementsAre(0, -911, -911, -911, -911, -911, 0, 0));
  // Refused codes don't reach the callback.
  EXPECT_EQ(tokens, 2);
  EXPECT_EQ(TakeLog().size(), 1);
  // Close reports the stop even though the import was resumed later. The error is reported once,
  // so a second Close returns 0.
  EXPECT_EQ(writer.Close(), TFERR_RECORD_STOPPED);
  EXPECT_EQ(writer.Close(), 0);
}

// A limit on the file size takes the place of a full disk, as writes beyond it fail in a similar
// way.
TEST_F(WriterTest, CloseReportsFullDisk) {
  InfobaseWriter writer(Start());
  ASSERT_EQ(writer.Open("full.tav"), 0);
  rlimit normalLimit;
  getrlimit(RLIMIT_FSIZE, &normalLimit);
  // Only the soft limit is lowered. The hard limit stays, so the process may raise the soft one
  // again.
  const rlimit small{std::filesystem::file_size("full.tav") + 100000, normalLimit.rlim_max};
  // By default this signal would end the process when a write exceeds the limit; if it is ignored,
  // the write returns an error.
  signal(SIGXFSZ, SIG_IGN);
  setrlimit(RLIMIT_FSIZE, &small);
  for (int i = 0; i < 30000; ++i) {
    writer.WriteCode({TF_RECORD_NEW});
    writer.WriteCode({TF_TEXT, std::to_string(i * 7919).c_str()});
  }
  const int32_t closed = writer.Close();
  // Restored before the expectations, so that nothing after this is written under the small limit.
  setrlimit(RLIMIT_FSIZE, &normalLimit);
  EXPECT_EQ(closed, TFERR_GENERAL);
  // A failing disk must not produce a message for each of the 30000 records.
  EXPECT_THAT(TakeLog(), testing::SizeIs(testing::AllOf(testing::Ge(1), testing::Le(3))));
}

// The title from the build information takes precedence over the TITLE code of the source.
TEST_F(WriterTest, UsesTitleOfBuildAndReportsWhyOutputCannotOpen) {
  _FLTBUILDINFO build{.title = "Built"};
  tool_.buildInfo = &build;
  ImportCodes("TITLE('Source')");
  EXPECT_THAT(ExportCodes(), HasSubstr("TITLE('Built')"));
  outputName_ = "no/such/folder.tav";
  // Without an output file the result is just the error of opening it, and the message has to give
  // a specific reason.
  EXPECT_EQ(Write<InfobaseWriter>(""), "(no file) => -903");
  EXPECT_THAT(TakeLog(),
              testing::ElementsAre(testing::AllOf(HasSubstr("Cannot Open File 'no/such/folder.tav' because "),
                                                  Not(HasSubstr("General")))));
}

}  // namespace
}  // namespace framework::infobase
