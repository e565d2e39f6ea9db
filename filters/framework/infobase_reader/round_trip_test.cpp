// Exports infobases and imports the result again. To run the random tests longer, set the environment
// variable ROUNDS to a large number.
#include <random>

#include "filters/framework/infobase/object_and_property_name_constants.h"
#include "filters/framework/infobase/testing/infobase_bench.h"
#include "filters/kit/testing/struct_members.h"

namespace framework::infobase {
namespace {

// The adjacent literals join into one string. It defines the names that the random documents use,
// such as 'Body', 'Strong', 'Yellow', 'Name' and 'Thing', so a name that is added to the generator
// has to be defined here too. The trailing space is needed, because the tests append further codes
// directly. All five objects take their contents from the file `logo`, which the fixture writes.
constexpr char kDefinitions[] =
    "ADD_LEVEL('Part') ADD_LEVEL('Chapter') "
    "DEFINE_LEVEL_STYLE('Part', {char={bold=1} para={spaceBefore=200} nextKind=1 nextName='Chapter'}) "
    "DEFINE_LEVEL_STYLE('Chapter', {char={size=300} nextKind=2 nextName='Body'}) "
    "DEFINE_LEVEL_STYLE(-, {char={size=220}}) DEFAULT_PARTITION('Chapter') "
    "DEFINE_PARA_STYLE('Body', {para={leftIndent=90} nextKind=2 nextName='Quote'}) "
    "DEFINE_PARA_STYLE('Quote', {}) "
    "DEFINE_CHAR_STYLE('Strong', {char={bold=1}}) DEFINE_LINK_STYLE('Green', {char={color=0x8000}}) "
    "DEFINE_PEN('Yellow', {char={backColor=0xFFFF}}) DEFINE_FIELD('Name', {type=1 indexOptions=7}) "
    "DEFINE_FIELD('Popup', {type=1 indexOptions=1}) DEFINE_GROUP('Unused') "
    "DEFINE_BRIXA_OBJECT('Logo', {file='logo' originalFile='logo.gif' handler='Picture'}) "
    "DEFINE_OLE_OBJECT('Sheet', {flags=5 file='logo' version=512}) "
    "DEFINE_CLASS_OBJECT({className='Data' name='Report'}, {file='logo' originalFile='c:\\\\a\\\\r.pdf' "
    "handler='PDF'}) "
    "DEFINE_CLASS_OBJECT({className='Query Template' name='Form'}, {file='logo'}) "
    "DEFINE_CLASS_OBJECT({className='mine' name='Thing'}, {file='logo'}) ";

// codes for properties that the export must contain unchanged
constexpr const char* kProperties[] = {
    "RECONCILE_OPTION({kind=1 value=6})",
    "TITLE('B\\xFCcher') AUTHOR 'A' END_RESOURCE(-, AUTHOR) SUBJECT 'a' END_LINE 'b' END_RESOURCE(-, "
    "SUBJECT)",
    "HEADER FIELD('Name') 'head' END_FIELD('Name') BRIXA_OBJECT('Logo', {}) END_HEADER",
    "FOOTER GENERATE(-, 3) END_FOOTER",
    "PROPERTY_HITLIST([{width=9 kind=1} {width=7 kind=3 field='Name'}], 2) PROPERTY_TAV_FONT('Arial', "
    "0x80100F0)",
    "DEFINE_PROPERTY('Edition', {data='\\x00\\x01'})",
    "TITLE_PAGE('Logo') WALLPAPER('Logo', 0x54400) WALLPAPER('Logo', 0x25400)",
    "DEFINE_NAMED_POPUP({title='Help' width=10 height=20}) FIELD('Name') 'help' END_FIELD('Name') "
    "END_NAMED_POPUP"};

// Begin codes of links, without their END_LINK. The random documents compare them literally with
// an export, so members must stand here in the order and form in which the export prints them.
// 'Map' has no definition in kDefinitions, because that link names an object in another infobase.
constexpr const char* kLinks[] = {
    "JUMP_LINK({style='Green' destination='Here'})",
    "JUMP_LINK({style='Jump' destination='There' infobaseId=#1.2.3.4 locator='other.tav'})",
    "QUERY_LINK({style='Query' query='[Field Name:a b]' showsOnlyHits=1})",
    "QUERY_LINK({style='Green' query='\"a b\"' infobaseId=#5 locator='other.tav'})",
    "OBJECT_LINK({style='Object' object='Logo' className='Brixa Objects' fitsWindow=1})",
    "OBJECT_LINK({style='Object' object='Sheet' className='Ole'})",
    "OBJECT_LINK({style='Green' object='Map' className='Ole' infobaseId=#5 locator='other.tav'})",
    "PROGRAM_LINK({style='Program' command='run it'})",
    "DATA_LINK('Report', 'Data')",
    "NAMED_POPUP_LINK('Help', 'Named Popup')",
    "ENDNOTE_LINK({title='t' width=1 height=2 query='word'}, 'End Note')",
    "SCRIPT_LINK('go()', 'Script')",
    "COMMAND_LINK('Exit', 'Command')",
    "WWW_URL_LINK('http://a/', 'Web')",
    "TAVLINK({type='Mine' data='\\x00\\x01'}, 'Custom')"};

// Codes that are complete in themselves, so that a random document can insert them between words
// without an end code.
constexpr const char* kMarks[] = {"END_LINE",
                                  "TABS(-, 1)",
                                  "HARD_SPACE",
                                  "COMMENT('c')",
                                  "JUMPDEST('Here')",
                                  "BOOKMARK('Mark')",
                                  "BRIXA_OBJECT('Logo', {width=5 height=6})",
                                  "OLE_OBJECT('Sheet', {})",
                                  "CLASS_OBJECT({className='mine' name='Thing'}, {})"};

// Text in ROUNDS that doesn't start with a number gives 0 from atoi, and then the loops that use
// this limit don't run at all.
int Rounds(int defaultRounds) {
  const char* const rounds = getenv("ROUNDS");
  return rounds ? atoi(rounds) : defaultRounds;
}

// Removes the IDs of groups and the names of temporary files from a list of codes, because they are different
// in each run.
std::string RemoveVariableParts(std::string codes) {
  // `at + 7` is the first character after "GROUP('", and `end` is the position behind the closing
  // quote. What follows up to the parenthesis is erased, so a name with an ID after it becomes
  // GROUP('A'). DEFINE_GROUP matches as well, because the search text is a part of it.
  for (size_t at = 0; (at = codes.find("GROUP('", at)) != codes.npos; ++at) {
    const size_t end = codes.find('\'', at + 7) + 1;
    codes.erase(end, codes.find(')', end) - end);
  }
  // Here `at + 7` is the slash, so the search for the closing quote starts behind the opening one.
  // `at` isn't advanced, because the erased text no longer matches at this position. Relative
  // names such as file='logo' stay, because they don't start with a slash.
  for (size_t at = 0; (at = codes.find(" file='/", at)) != codes.npos;)
    codes.erase(at, codes.find('\'', at + 7) + 1 - at);
  return codes;
}

// Creates random records. The codes are formatted as the reader sends them, so that they can be compared with
// the codes of an export.
class RandomDocument {
 public:
  // The same seed gives the same document, so a failing round can be repeated from the seed in its
  // trace.
  explicit RandomDocument(uint32_t seed) : random_(seed) {}

  // Creates one to eight records. `text_` is never cleared, so a second call would return the
  // first records again, followed by new ones.
  std::string Records() {
    for (int i = 1 + Below(8); i > 0; --i) Record();
    return text_;
  }

 private:
  // Returns 0 to `limit` - 1. `limit` must not be 0, because it is the divisor.
  int Below(size_t limit) { return static_cast<int>(random_() % limit); }
  // Takes a braced list and deduces its length. The returned pointer stays valid after the
  // temporary array is gone, because the choices are string literals.
  template <size_t N>
  const char* Pick(const char* const (&choices)[N]) {
    return choices[Below(N)];
  }
  void Put(const std::string& code) { text_ += (text_.empty() ? "" : " ") + code; }
  // Adds a short word in 29 of 30 cases, otherwise a run of 1 to 40000 letters to test long text.
  // If the last code is text already, the word goes inside its closing quote: 'w1\xE4 ' followed
  // by w2 becomes 'w1\xE4 w2\xE4 '. Two separate strings in a row would differ from an export that
  // sends the text as one code.
  void Word() {
    const std::string word =
        Below(30) ? "w" + std::to_string(Below(99)) + "\\xE4 " : std::string(Below(40000) + 1, 'x');
    if (text_.ends_with('\'')) {
      text_.insert(text_.size() - 1, word);
    } else {
      Put("'" + word + "'");
    }
  }
  void Around(const std::string& begin, const char* end) { Put(begin), Word(), Put(end); }

  // A third of the records have a level, and half of those get a custom heading. The heading is
  // part of a first paragraph, with an optional word before it and one word after it. A record
  // with a level but without a custom heading gets just a single line of runs, with no paragraphs
  // or tables.
  void Record() {
    const bool hasLevel = Below(3) == 0, isCustom = hasLevel && Below(2);
    if (isCustom) Put("CUSTOM_HEADING");
    Put(hasLevel ? Pick({"RECORD_NEW('Part')", "RECORD_NEW('Chapter')"}) : "RECORD_NEW");
    if (Below(3) == 0) Put(Pick({"GROUP('A')", "GROUP('A') GROUP('B')"}));
    if (isCustom) {
      if (Below(2)) Word();
      Around("CUSTOM_HEADING(-, 1)", "CUSTOM_HEADING(-, 2)");
      Word(), Put("END_PARA");
    }
    if (hasLevel && !isCustom) return Runs(0);
    Blocks(0);
    if (Below(9) == 0) Put("PAGE_BREAK");
  }

  // The number of blocks shrinks with the depth: up to three at depth 0, up to two at depth 1 and
  // at most one from depth 2. `std::min` keeps the argument of Below() at 2 or more. No blocks at
  // all is a valid result.
  void Blocks(int depth) {
    for (int i = Below(4 - std::min(depth, 2)); i > 0; --i) {
      if (Below(5) == 0) {
        Table(depth);
      } else {
        Paragraph(depth), Put("END_PARA");
      }
    }
  }

  // Leaves out END_PARA, because Blocks() adds it, while the last paragraph of a table cell goes
  // without it. Style, format and runs must keep this order to match the export.
  void Paragraph(int depth) {
    if (Below(3) == 0) Put(Pick({"PARA_STYLE('Body')", "PARA_STYLE('Quote')"}));
    if (Below(3) == 0)
      Put(Pick({"PARAFORMAT({alignment=2})", "PARAFORMAT({leftIndent=50 tabs=[{position=720 kind=1}]})"}));
    Runs(depth);
    // Notes occur at depth 0 only, in one of five paragraphs. Their blocks start at depth 1, so a
    // note never contains another note.
    if (depth > 0 || Below(5)) return;
    Put("NOTE({title='n' width=3 height=4 field='Popup'})"), Blocks(1), Put("END_NOTE");
  }

  void Runs(int depth) {
    for (int i = Below(5); i > 0; --i) {
      switch (Below(9)) {
        case 0:
          Put(Pick(kMarks));
          break;
        case 1:
          Around(Pick(kLinks), "END_LINK");
          break;
        case 2:
          Around("CHAR_STYLE('Strong')", "END_CHAR_STYLE('Strong')");
          break;
        case 3:
          Around("FIELD('Name')", "END_FIELD('Name')");
          break;
        case 4:
          Around("PEN('Yellow')", "END_PEN('Yellow')");
          break;
        case 5:
          Around(Pick({"CHARFORMAT({italic=1})", "CHARFORMAT({size=99})"}), "CHARFORMAT({})");
          break;
        case 6:
          // Ends the recursion through Blocks(), Paragraph() and Runs(). The deepest popup is
          // created at depth 3 and its blocks have depth 4, where this case adds nothing.
          if (depth > 3) break;
          // The contents of the popup come first, and the text that shows the link follows after
          // START_LINK_TEXT.
          Put("POPUP_LINK({style='Green' title='p' width=5 height=6 field='Popup'})"), Blocks(depth + 1);
          Around("START_LINK_TEXT", "END_LINK");
          break;
        default:
          Word();
      }
    }
  }

  void Table(int depth) {
    const int columns = 1 + Below(3), rows = 1 + Below(2);
    // The last hexadecimal digit is the number of columns minus one, so three columns give 0x7002.
    Put("BEGIN_TABLE({gap=7}, 0x700" + std::to_string(columns - 1) + ")");
    for (int row = 0; row < rows; ++row) {
      const bool isHeader = Below(3) == 0;
      Put(std::string(row ? "ROWBRK " : "") + (isHeader ? "BEGIN_ROW(-, 1)" : "BEGIN_ROW"));
      for (int column = 0; column < columns; ++column) {
        // COLBRK repeats the arguments of the cell that it ends, so both codes use the same
        // string. The last cell of a row has no COLBRK. ROWBRK stands between rows, so it is
        // missing before the first one.
        const std::string cell =
            isHeader ? Pick({"(-, 1)", "({height=8}, 3)"}) : Pick({"", "({alignment=1})", "(-, 0x10000)"});
        Put("BEGIN_CELL" + cell), Paragraph(depth);
        if (column + 1 < columns) Put("COLBRK" + cell);
      }
    }
    Put("END_TABLE({gap=7})");
  }

  std::mt19937 random_;
  std::string text_;
};

class RoundTripTest : public InfobaseBench {
 protected:
  // The definitions refer to this file, so it must exist before a test imports them.
  RoundTripTest() { WriteTestFile("logo", "Picture of us"); }
};

TEST_F(RoundTripTest, CopiesAllDefinitionsAndProperties) {
  char picture[kMaxFieldFormatSize];
  // The picture text comes from the library. The same string is used for the import and for the
  // comparison, so the test doesn't depend on its wording.
  ASSERT_EQ(Tav_GetFieldPictureA(infobase_, kDateField, 2, picture, nullptr), TAV_OK);
  const std::string date =
      std::string("DEFINE_FIELD('Day', {char={} type=4 indexOptions=2 picture='") + picture + "'})";
  std::string codes = kDefinitions + date;
  for (const char* property : kProperties) codes += std::string(" ") + property;
  EXPECT_EQ(ImportCodes(codes), "");
  // Rename the level "Normal Level", because its name depends on the language in which the infobase was
  // created.
  ASSERT_EQ(Tav_RenameLevelA(infobase_, "Normal Level", "Normalebene"), TAV_OK) << Tav_GetErrorA();
  Copy();
  EXPECT_EQ(TakeLogMessages(), "");

  // The exporter sends an object directly before the code that refers to it. Without hiding these
  // codes, they could stand between TITLE_PAGE and WALLPAPER and break up the sequences that are
  // searched for below.
  printer_.hiddenCodes.insert({TF_OK_BRIXA_OBJECT, TF_DEFINE_BRIXA_OBJECT});
  const std::string copied = RemoveVariableParts(ExportCodes());
  // Each entry must appear as one unbroken sequence, so the codes within an entry have to stand in
  // the order in which the exporter sends them.
  for (const char* property : kProperties) EXPECT_THAT(copied, testing::HasSubstr(property));
  // These definitions come back in a different form, so only parts of them are compared. For
  // example, the original file goes in as c:\a\r.pdf and comes back as r.pdf.
  for (const char* part :
       {date.c_str(), "ADD_LEVEL('Part') ADD_LEVEL('Chapter') END_LIST", "nextKind=1 nextName='Chapter'",
        "nextKind=2 nextName='Body'", "nextKind=2 nextName='Quote'", "size=220",
        "DEFAULT_PARTITION('Chapter')", "DEFINE_GROUP('Unused')",
        "OK_OLE_OBJECT('Sheet', {flags=5 type='OLE' version=512})", "{originalFile='r.pdf' handler='PDF'}"})
    EXPECT_THAT(copied, testing::HasSubstr(part));
  // The size has to be checked too, because `Each` also accepts an empty container.
  EXPECT_THAT(files_, testing::AllOf(testing::SizeIs(4), testing::Each("Picture of us")));
}

TEST_F(RoundTripTest, ExportsRandomDocumentsUnchanged) {
  // Stops after the first seed that fails, so that the output shows one document and its seed.
  for (int seed = 0; seed < Rounds(12) && !HasFailure(); ++seed) {
    SCOPED_TRACE(seed);
    const std::string records = RandomDocument(seed).Records();
    CreateEmptyInfobase();
    // The extra popup 'Help' is the destination of the NAMED_POPUP_LINK in kLinks.
    ImportCodes(kDefinitions + std::string("DEFINE_NAMED_POPUP({title='Help'}) END_NAMED_POPUP ") + records);
    EXPECT_EQ(RemoveVariableParts(ExportRecords()), records);
    // With these options, a complete export must contain nothing but the records.
    EXPECT_EQ(RemoveVariableParts(ExportCodes("RejectDef=1;NoHiddenText=1")), records);
    // This export has to be taken before Copy(). Both exports use the same arguments, so
    // definitions and records can be compared as one text.
    const std::string whole = RemoveVariableParts(ExportCodes("", "RecID=1"));
    Copy();
    EXPECT_EQ(RemoveVariableParts(ExportCodes("", "RecID=1")), whole);
    EXPECT_EQ(TakeLogMessages(), "");
  }
}

// Sends codes in random order, as a defective filter might. Codes from valid documents are mixed with all
// other codes and with invalid arguments. The result must still be a valid infobase.
TEST_F(RoundTripTest, CreatesValidInfobaseFromCodesInAnyOrder) {
  std::vector<std::string> codes = {"REMAP_RECORD_NEW(-, NEW_LINE)",
                                    "REMAP_RECORD_NEW(-, POPUP_LINK)",
                                    "APPLY_LEVEL('Part')",
                                    "DEFINE_NAMED_POPUP({})",
                                    "JUMP_LINK({})",
                                    "QUERY_LINK({query='[(a'})",
                                    "OBJECT_LINK({})",
                                    "TAVLINK({type='Popup' content='\\x13'})",
                                    "REMOVE_LEVEL('Part')",
                                    "RENAME_LEVEL('Chapter', '')",
                                    "REMOVE_BRIXA_OBJECT('Logo')",
                                    "REMOVE_FIELD('Popup')",
                                    "REMOVE_GROUP('A')",
                                    "DEFINE_BRIXA_OBJECT('Logo', {mode=1})",
                                    "DEFINE_FIELD('X', {type=9 picture='p'})",
                                    "JUMPDEST('" + std::string(300, 'n') + "')",
                                    "ADD_LEVEL('" + std::string(300, 'n') + "')",
                                    "HEADER(-, 1)"};
  // Adds the bare name of each code, so that it arrives without arguments.
  for (uint32_t code = flt::kFirstCode; code <= flt::kLastNamedCode; ++code)
    if (code != TF_DISABLE) codes.push_back(flt::members::ShortName(TFCODE{code}));
  flt::CodePrinter splitter;
  // Cuts the text into single codes. The printer calls `getResult` for each code, TakeText()
  // returns what was printed for it, and the 0 tells the sender that the code was accepted. It
  // must be set before the first code is sent.
  splitter.getResult = [&](const flt::Code&) { return codes.push_back(splitter.TakeText()), 0; };
  for (const char* property : kProperties) flt::SendPrintedCodes(property, splitter.GetSink());
  for (uint32_t seed = 0; seed < 3; ++seed)
    flt::SendPrintedCodes(RandomDocument(seed).Records(), splitter.GetSink());

  for (int seed = 0; seed < Rounds(12) && !HasFailure(); ++seed) {
    SCOPED_TRACE(seed);
    std::mt19937 random(seed);
    std::string stream = kDefinitions;
    // Codes that occur often in the sample documents are in the list several times, so they are
    // drawn more often.
    for (int i = 0; i < 400; ++i) stream += " " + codes[random() % codes.size()];
    CreateEmptyInfobase();
    // Other errors in the result are accepted, because codes in random order are bound to be
    // rejected at times.
    EXPECT_THAT(ImportCodes(stream), testing::Not(testing::HasSubstr("-9"))) << TakeLogMessages();
    Copy();
    EXPECT_EQ(Tav_Confirm(infobase_, 0, nullptr, nullptr), TAV_OK) << Tav_GetErrorA();
    // Messages are allowed in this test. Taking them keeps them out of the next round.
    TakeLog();
  }
}

TEST_F(RoundTripTest, ContinuesAfterAnyDamagedLink) {
  // Owns copies of the bytes, because the test damages them long after the callback has returned.
  struct Link {
    std::string type, data, content;
  };
  std::vector<Link> links;
  // Captures nothing and gets the list through its first argument, which is the `&links` given to
  // the writer. Other tokens and null links are ignored, and missing content becomes an empty
  // string.
  const auto collect = [](void* links, uint32_t token, uintptr_t a, uintptr_t) {
    if (const tagTAVLINKA* link = ToPointer<tagTAVLINKA>(a); token == TXR_LINK && link)
      static_cast<std::vector<Link>*>(links)->push_back(
          {link->typeName, std::string(static_cast<const char*>(link->data), link->dataLength),
           link->content ? std::string(static_cast<const char*>(link->content), link->contentLength) : ""});
    return 1;
  };
  // Leaves a popup link open around a table, the marks and the first set of links. The second set
  // follows in the text of that popup link. The nested links travel inside the popup's content, so
  // the callback gets 16 links: the outer popup and the 15 of the second set.
  std::string codes =
      kDefinitions +
      std::string("RECORD_NEW POPUP_LINK BEGIN_TABLE({gap=1}) POPUP_LINK 'a' START_LINK_TEXT ");
  for (const char* mark : kMarks) codes += std::string(" ") + mark;
  for (const char* link : kLinks) codes += std::string(" ") + link;
  codes += " START_LINK_TEXT";
  for (const char* link : kLinks) codes += std::string(" ") + link;
  const tagFLTTOINFO writer =
      flt::MakeFilterInfo(std::make_unique<InfobaseWriter>(Start(), infobase_, collect, &links));
  flt::SendPrintedCodes(codes, {writer.write, writer.instance});
  // The codes leave the last link and the record open, so the writer has to finish before the
  // links are counted.
  writer.end(writer.instance);
  ASSERT_EQ(links.size(), std::size(kLinks) + 1);

  // One reader handles all rounds, so a damaged link must not leave it in a state that makes a
  // later round fail. The fixed seed makes each run repeat the same damage, and a larger ROUNDS
  // only adds to it.
  InfobaseReader reader(Start(), infobase_);
  std::mt19937 random(1);
  for (int round = 0; round < 300 * Rounds(12); ++round) {
    // Works on a copy, so that damage doesn't add up. Half of the rounds or more use the first
    // link, the outer popup, because its content holds the most structures.
    Link link = links[random() % 2 ? 0 : random() % links.size()];
    std::string& bytes = link.content.empty() ? link.data : link.content;
    // Replaces one byte, cuts the end off in a third of the rounds, and in a fifth gives the link
    // the type of another one, so that its data is read by the wrong rules. Each link needs
    // content or data here, because the size is a divisor.
    bytes[random() % bytes.size()] = static_cast<char>(random());
    if (random() % 3 == 0) bytes.resize(random() % bytes.size());
    if (random() % 5 == 0) link.type = links[random() % links.size()].type;
    // The record points into `link`, which must therefore live until both calls below are done.
    tagTAVLINKA record{sizeof record,
                       "",
                       static_cast<uint32_t>(link.data.size()),
                       link.data.data(),
                       static_cast<uint32_t>(link.content.size()),
                       link.content.data()};
    // `copy` adds no terminating zero. The name is terminated because the array was filled with
    // zeros above.
    link.type.copy(record.typeName, kMaxNameLength);
    // A quarter of the records are sent as notes instead. Damage may lose contents, but neither
    // this call nor the record break may return an error.
    ASSERT_EQ(
        InfobaseReader::FrTavTxrWrite(&reader, random() % 4 ? TXR_LINK : TXR_NOTE, ToInteger(&record), 0), 0);
    ASSERT_EQ(InfobaseReader::FrTavTxrWrite(&reader, TXR_RECORD_BREAK, 0, 0), 0) << round;
    printer_.TakeText(), TakeLog();
  }
}

}  // namespace
}  // namespace framework::infobase
