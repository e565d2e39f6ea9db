/*
 * Tests the built help infobases and their flat source files against the resources of the
 * programs, once in English and once in German. One group of tests opens the infobase and runs
 * queries, which start as plain questions, as jump destinations or as the topic strings stored in
 * the language modules. The other group searches the flat files with regular expressions, for
 * example to compare quoted captions with those collected from menus and dialogs. The fixture
 * starts the engine in the tested language before each test and stops it afterwards. Several loops
 * end with a minimum count, because a loop that finds nothing would otherwise pass.
 */
#include <gmock/gmock.h>

#include <QFile>
#include <QRegularExpression>
#include <QSet>
#include <filesystem>
#include <set>
#include <utility>
#include <vector>

#include "controls/queries.h"
#include "platform/code_page.h"
#include "platform/desk/dialogs/dialog_resource_format.h"
#include "platform/desk/resources.h"
#include "platform/test_folder.h"
#include "uikit/base/locale_resources.h"

namespace {

// The loops over text numbers use uint32_t although 65535 fits into 16 bits: a 16-bit counter
// would wrap to 0 and the condition number <= kLastText would hold forever.
constexpr uint32_t kUsEnglish = 1033, kLastText = 65535;

// Adds a caption without the parts that the help can leave out: mnemonics, keys, "...", ":" and remarks in
// parentheses.
void AddCaption(std::string_view text, QSet<QString>* captions) {
  // The lookahead drops a single "&" but only the second one of "&&", so "&Print" becomes "Print"
  // and "Cut && Paste" becomes "Cut & Paste". The last alternative takes "..." or ":" only at the
  // end of the text, together with any spaces after it.
  static const QRegularExpression kOmitted("&(?!&)|\\t.*|(\\.\\.\\.|:)?\\s*$"), kRemark(" \\(.*\\)$");
  QString caption = QString::fromStdString(platform::ToUtf8(text));
  // The German pattern in QuotedCaptionsExist ends a quotation at the first closing double mark,
  // so a caption with double marks of its own could never be matched as a whole.
  caption.replace("„", "‚").replace("“", "‘");  // inside its own quotation marks, the help uses single ones
  // remove() changes the caption in place, so the second insertion works on the shortened text.
  // "Width (&mm):" adds first "Width (mm)" and then "Width", and the help may use either. The
  // colon has to go first, because the remark is only recognized at the very end. Without a
  // remark, the set ignores the second, equal caption.
  captions->insert(caption.remove(kOmitted));
  captions->insert(caption.remove(kRemark));
}

// Walks the whole tree, so that submenus and nested controls are included at any depth.
void AddCaptions(const desk::FormNode& node, QSet<QString>* captions) {
  AddCaption(node.text, captions);
  for (const desk::FormNode& child : node.children) AddCaptions(child, captions);
}

// Returns all captions in the menus and dialogs of all programs.
QSet<QString> ListCaptions(uint32_t locale) {
  // One set for all modules is enough, because the tests ask only whether a caption exists, not
  // where.
  QSet<QString> captions;
  for (const char* pattern :
       {"Atl%s%s", "Bqr%s%s", "Fxr%s%s", "Obj%s%s", "Stn%s%s", "Tav%s%s", "Url%s%s", "Zrc%s%s"}) {
    void* const module = uikit::LoadLocaleDLL(nullptr, locale, pattern)->GetHandle();
    // Tries each possible number. One without a text gives an empty string, and the inner loop
    // doesn't run.
    for (uint32_t number = 0; number <= kLastText; ++number) {
      // The text of a command consists of its caption, its description and the text of its button.
      std::string_view text = desk::Res_Text(module, number).value_or("");
      while (!text.empty()) {
        // For "Open|Opens a book\nOpen", the separator is at 4, so "Open" is added and 5
        // characters are dropped. The last part has no separator: find_first_of returns npos, and
        // both calls of min keep the end and the removed length within the text.
        const size_t end = std::min(text.find_first_of("|\n"), text.size());
        AddCaption(text.substr(0, end), &captions);
        text.remove_prefix(std::min(end + 1, text.size()));
      }
    }
    // Captions of controls and menu entries aren't among the numbered texts, so the forms are
    // loaded as well.
    for (const char* kind : {"dialog", "menu"}) {
      for (const uint32_t number : desk::Res_ListIds(module, kind))
        AddCaptions(*desk::LoadForm(module, desk::FormTableName(kind, number)), &captions);
    }
  }
  return captions;
}

// Returns the name and the text of each flat file in this language.
std::vector<std::pair<std::string, QString>> ReadFlatFiles(uint32_t locale) {
  std::vector<std::pair<std::string, QString>> files;
  for (const auto& file : std::filesystem::directory_iterator(HELP_FOLDER)) {
    // Any locale other than US English selects the German files. Open and the table of questions
    // make the same choice, so a third language needs a change in each of these places.
    if (!file.path().native().ends_with(locale == kUsEnglish ? ".enu.tmf" : ".deu.tmf")) continue;
    QFile source(file.path());
    // EXPECT_TRUE records the failure but doesn't leave the function, so the loop continues with
    // the other files.
    EXPECT_TRUE(source.open(QIODevice::ReadOnly));
    files.emplace_back(file.path().filename(), QString::fromUtf8(source.readAll()));
  }
  return files;
}

// The parameter is the locale number. GoogleTest creates a new object of this class for each test
// and language, so the engine is initialized anew every time.
class Help : public platform::TestFolder, public testing::WithParamInterface<uint32_t> {
 protected:
  // The second call runs only if the first one succeeded. A constructor can't use the ASSERT
  // macros, because they return from the function; a failure here is recorded, and the body of the
  // test has to cope with it.
  Help() { EXPECT_TRUE(ZrCtrl_Initialize(GetParam()) == 0 && Tav_Initialize(GetParam()) == 0); }
  ~Help() override {
    // Stops the two parts in the reverse order of their start.
    Tav_Terminate();
    ZrCtrl_Terminate();
  }

  // Returns null if there is no help infobase in this language.
  static tagTAV* Open() {
    const char* name = GetParam() == kUsEnglish ? "bin/BrixaHlp.TAV" : "bin/BrixaHlpDeu.TAV";
    // Only the size is set; the initializer makes all other fields zero.
    const tagTAVOPENOPTIONSA reading{.size = sizeof reading};
    tagTAVSESSION* session = nullptr;
    tagTAV* help = nullptr;
    // The results aren't checked here. Callers test the returned pointer with ASSERT_TRUE and
    // print Tav_GetErrorA, which tells them more than a code would.
    Tav_CreateSession(&session);
    Tav_OpenInfobaseA(session, platform::GetBuildPath(name).c_str(), &reading, &help);
    return help;
  }

  // Returns the heading of the first record that a query in the engine's language finds.
  static std::string FindHeading(tagTAV* help, const char* query) {
    // Sorting by relevance puts the best record first, which is the only one read below. The full
    // heading contains the higher levels too, and they are cut off at the end.
    const char* view = "[sort:[relevance]][include:[hitrecords][fullheading]]";
    tagTAVPAGE* page = nullptr;
    tagTAVBINDER* binder = nullptr;
    // The error text takes the place of a heading, so it shows up in the message when the
    // comparison in the test fails.
    if (Tav_CreateBinderA(help, query, 1, &view, &page, &binder) != 0) return Tav_GetErrorA();
    std::string path;
    // The callback gets its target through the untyped pointer, because only a lambda without
    // captures converts to a plain function pointer. The text is given by address and size and is
    // copied at once. assign() replaces what was there, so the last data block counts.
    const auto take = [](void* into, uint32_t token, uintptr_t text, uintptr_t size) -> int32_t {
      if (token == TXR_DATA_BLOCK)
        static_cast<std::string*>(into)->assign(reinterpret_cast<const char*>(text), size);
      return 1;
    };
    // Reads one record, starting with record 0. This has to happen before the binder that was
    // created together with the page is destroyed.
    Tav_ReadPageRecordsA(page, 0, 1, take, &path);
    Tav_DestroyBinder(binder);
    const size_t last = path.rfind(" \\ ");
    return last == path.npos ? path : path.substr(last + 3);
  }

  // Returns the heading of the topic that answers a question best.
  static std::string FindBestTopic(tagTAV* help, const char* question) {
    constexpr uint32_t kMaxRecords = 50;
    char query[4096];
    // The literals in the tables are UTF-8, whereas the query functions used here take the
    // converted text. This matters for the umlauts in the German questions.
    const std::string typed = platform::FromUtf8(question);
    if (Query_TranslateNaturalA(typed.c_str(), kMaxRecords, query, sizeof query, 0) != 0)
      return Tav_GetErrorA();
    // The translation only produces a query. It runs in the same way as a query for a destination,
    // so that the two headings can be compared.
    return FindHeading(help, query);
  }

  // Returns 0 if the query can't be translated or run, just as if nothing had been found. For the
  // caller, both mean that the topic can't be reached.
  static uint32_t CountHits(tagTAV* help, const char* typed) {
    char query[1024];
    const char* hits = "[include:[hitrecords]]";
    tagTAVPAGE* page = nullptr;
    tagTAVBINDER* binder = nullptr;
    tagTAVCOUNT count{.size = sizeof count};
    if (Query_TranslateA(typed, query, sizeof query, 0) != 0 ||
        Tav_CreateBinderA(help, query, 1, &hits, &page, &binder) != 0)
      return 0;
    // The count is copied into the local structure, so it is still there after the binder is gone.
    Tav_GetCount(page, &count);
    Tav_DestroyBinder(binder);
    return count.hits;
  }
};

// The modules store the help topic of a command or dialog as a query, such as "[Group
// Reader-35023]". Each such text is run as it stands and must have at least one hit.
TEST_P(Help, AllTopicsOfAllModulesExist) {
  tagTAV* help = Open();
  ASSERT_TRUE(help) << Tav_GetErrorA();
  int topics = 0;
  for (const char* pattern : {"Atl%s%s", "Bqr%s%s", "Fxr%s%s", "Stn%s%s", "Zrc%s%s"}) {
    const uikit::ResourceModule* module = uikit::LoadLocaleDLL(nullptr, GetParam(), pattern);
    for (uint32_t number = 0; number <= kLastText; ++number) {
      const std::string text = module->GetString(number);
      // A text that starts with "[Group " but ends with " Help]" leads to a topic in another
      // infobase, so it can't be looked up in this one.
      const bool isOwnHelpOfAnInfobase = text.ends_with(" Help]");
      if (!text.starts_with("[Group ") || isOwnHelpOfAnInfobase) continue;
      // EXPECT instead of ASSERT, so that one run lists all missing topics with module and number.
      EXPECT_GT(CountHits(help, text.c_str()), 0) << pattern << ' ' << number << ' ' << text;
      ++topics;
    }
  }
  // Fails if the texts can no longer be recognized by their beginning, in which case the loop
  // would check nothing.
  EXPECT_GT(topics, 100);
}

TEST_P(Help, EverydayQuestionsFindTheRightTopicFirst) {
  // The text of a question, and the jump destination in the heading of the topic that answers it.
  using Question = std::pair<const char*, std::string>;
  // The second part of each pair is a destination, not the visible heading. Destinations are the
  // same in both languages, so they remain valid when a heading is reworded. Several questions may
  // lead to the same topic.
  const std::vector<Question> kEnglish{
      {"print only a few pages", "Print Pages"},
      {"bigger text", "Text Size"},
      {"give my notes to a friend", "Send Notes"},
      {"why is the menu entry greyed out", "Gray Commands"},
      {"open a docx file", "Open Docx"},
      {"PDF", "PDF Files"},
      {"I deleted something by accident", "Undo Mistakes"},
      {"the table of contents has disappeared", "Lost Panes"},
      {"forgot my password", "Set Password"},
      {"restore deleted text", "Undo Mistakes"},
      {"delete a link", "Making Links"},
      {"why can't I type anything", "Read Only Books"},
      {"stencil tab order", "Stencil Tab Order"},
      {"make a backup", "Back Up"},
      {"why is the whole book underlined", "Atelier Mixed Sources"},
      {"remove broken links", "Dropping Links"},
      {"import a website", "Web Pages"},
      {"import an Excel spreadsheet", "Table Text"},
      {"add a page number", "Header and Footer"},
      {"where are my notes stored", "Stored Notes"},
      {"turn off the highlighting of search results", "Clear Search"},
      {"how do I open a second document", "Open Books"},
      {"damaged book", "Damaged Book"},  // a message tells users to search for this
      {"my file is corrupt", "Damaged Book"},
      {"the computer crashed before I saved", "After a Crash"},
      {"letters are tiny", "Text Size"},
      {"dark mode", "Program Colors"},
      {"how can I underline important sentences", "Highlight Text"},
      {"I deleted something by accident, how do I get it back?", "Undo Mistakes"},
      {"get more space for reading", "Lost Panes"},
      {"swap two paragraphs", "Move Text"},
      {"document is locked by another user", "Several People"},
      {"I want to keep my place when I close the program", "Bookmark Page"},
      {"company name on every page", "Header and Footer"},
      {"count how often a word occurs", "Query Dialog"},
      {"ignore upper and lower case", "Query Language"},
      {"singular and plural", "Plain Words"},
      {"share highlights with my class", "Send Notes"},
      {"make a title centered", "Paragraph Format"},
      {"paper size A4", "Page Setup"},
      {"copy a picture out of the book", "Object Manager"},
      {"put two windows next to each other", "Two Books"},
      {"play a video", "Attach File"},
      {"who wrote this book", "Book Title"},
      {"recent searches", "Repeat Search"},
      {"replace an imported document with a newer version", "Replace Import"},
      {"accents wrong after importing", "Import Text"},
      {"infobase is too big, make it smaller", "Atelier Optimize"},
      {"use the program without a mouse", "Shortcut Keys"},
      {"print without notes", "Print Options"},
      {"link goes to the wrong chapter", "Broken Link"},
      {"How do I know which chapter I am in?", "Reference Pane"},
      {"erase a comment", "Notes"},
      {"popup window when clicking a word", "Popups"},
      {"start page with a picture", "Opening Picture"},
      {"search several infobases at once", "Search All Books"},
      {"links are lost when I copy text into another book", "Copy to Book"},
      {"find a word", "Search Word"},
      {"bullet list", "Write List"},
      {"who can read my notes", "Stored Notes"},
      {"rename a bookmark", "Bookmarks Dialog"},
      {"table without borders", "Borders"},
  };
  // These questions aren't translations of the English ones, and the tables may differ in length.
  // Only the destinations have to be spelled as in the help, in English.
  const std::vector<Question> kGerman{
      {"nur ein Kapitel ausdrucken", "Print Pages"},
      {"ein Kapitel drucken", "Print Pages"},  // the example on the first page of the help
      {"PDF", "PDF Files"},
      {"neue Auflage veröffentlichen", "Atelier Edition"},
      {"Dokument fehlt im Inhaltsverzeichnis", "Atelier Missing Headings"},
      {"Suchmaske erstellen", "Stencil Help"},
      {"Bild mit anklickbaren Bereichen", "Hypergraphics"},
      {"Notizen an Kollegen schicken", "Send Notes"},
      {"warum kann ich nichts schreiben", "Read Only Books"},
      {"Inhaltsverzeichnis ist weg", "Lost Panes"},
      {"Lesezeichen verschieben", "Bookmarks Dialog"},
      {"Wort ins Wörterbuch aufnehmen", "Spelling Dialog"},
      {"Kennwort entfernen", "Change Password"},
      {"doppelter Zeilenabstand", "Paragraph Format"},
      {"ein Programm über eine Verknüpfung starten", "Outside Links"},
      {"mehrere Stellen mit dem Stift markieren", "Highlighter Pen"},
      {"Bilder werden nicht angezeigt", "Missing Pictures"},
      {"kaputte Links finden", "Validating"},
      {"fehlerhafte Links entfernen", "Dropping Links"},
      {"Infobase aus mehreren Word-Dateien machen", "Atelier Overview"},
      {"Infobase kleiner machen", "Atelier Optimize"},
      {"Text aus der Infobase als Textdatei speichern", "Export Text"},
      {"Excel-Datei importieren", "Table Text"},
      {"Umlaute werden falsch angezeigt", "Import Text"},
      {"warum fehlen Bilder", "Missing Pictures"},
      {"Kennwort vergessen", "Set Password"},
      {"wie drucke ich ein Kapitel", "Print Pages"},
      {"wie ändere ich die Schriftgröße", "Text Size"},
      {"wie mache ich etwas rückgängig", "Undo Mistakes"},
      {"warum finde ich nichts", "No Results"},
      {"Text fett machen", "Character Format"},
      {"Tabulatoren", "Tab Stops"},
      {"Rechtschreibung prüfen", "Spelling Dialog"},
      {"Link löschen", "Making Links"},
      {"Notizen in die neue Auflage übernehmen", "Reconcile Shadow"},
      {"Titel des Buchs ändern", "Book Title"},
      {"Sicherungskopie machen", "Back Up"},
      {"Inhaltsverzeichnis drucken", "Print"},
      {"Notizen drucken", "Print Notes"},
      {"in allen Büchern suchen", "Search All Books"},
      {"Seitenzahl einfügen", "Page Numbers"},
      {"Kopfzeile", "Page Numbers"},
      {"Ränder", "Page Numbers"},
      {"Symbolleiste verschieben", "Toolbars"},
      {"im Inhaltsverzeichnis blättern", "Contents Pane"},
      {"ist meine Infobase beschädigt", "Confirm Step"},
      {"wo sind meine Notizen gespeichert", "Stored Notes"},
      {"Hervorhebung der Suchergebnisse ausschalten", "Clear Search"},
      {"wie öffne ich ein zweites Dokument", "Open Books"},
      {"beschädigtes Buch", "Damaged Book"},  // a message tells users to search for this
      {"mein Buch ist kaputt", "Damaged Book"},
      {"Brevio ist abgestürzt", "After a Crash"},
      {"Datum in einer Suchanfrage", "Dates"},
      {"Suchvorlage umbenennen", "Managing Templates"},
      {"Spalten der Trefferliste ändern", "Hit List Properties"},
      {"RTF importieren", "Rich Text"},
      {"welcher Dateityp für eine Textdatei", "Text Types"},
      {"ganzes Handbuch aus dem Internet importieren", "Web Pages"},
      {"alte Word-Datei mit LibreOffice importieren", "LibreOffice Filter"},
      {"dunkles Design", "Program Colors"},
      {"wichtige Sätze anstreichen", "Highlight Text"},
      {"Ich habe aus Versehen etwas gelöscht, wie bekomme ich es zurück?", "Undo Mistakes"},
      {"mehr Platz zum Lesen", "Lost Panes"},
      {"zwei Kapitel vertauschen", "Move Text"},
      {"Ein Kollege hat das Buch geöffnet", "Several People"},
      {"später an derselben Stelle weiterlesen", "Bookmark Page"},
      {"Firmenname auf jeder Seite", "Header and Footer"},
      {"wie oft kommt ein Wort vor", "Query Dialog"},
      {"Groß- und Kleinschreibung bei der Suche", "Query Language"},
      {"Buch auf einen USB-Stick kopieren", "Give Book"},
      {"Drucken verbieten", "Protect Book"},
      {"Papierformat A5", "Page Setup"},
      {"Bild auf der Festplatte speichern", "Object Manager"},
      {"zwei Texte vergleichen", "Two Books"},
      {"Video abspielen", "Attach File"},
      {"wer hat das Buch geschrieben", "Book Title"},
      {"letzte Suchanfragen", "Repeat Search"},
      {"importiertes Kapitel durch eine neue Fassung ersetzen", "Replace Import"},
      {"ohne Maus arbeiten", "Shortcut Keys"},
      {"Links gehen nicht", "Broken Link"},
      {"In welchem Kapitel bin ich gerade?", "Reference Pane"},
      {"Wie lösche ich einen Kommentar?", "Notes"},
      {"Wie schließe ich dieses kleine Fenster?", "Popups"},
      {"Deckblatt beim Öffnen", "Opening Picture"},
      {"Überschriften größer machen", "Heading Font"},
      {"gleiche Schrift für das ganze Buch", "Book Font"},
      {"nur in Überschriften suchen", "Search Headings"},
      {"beide Wörter im selben Absatz", "All Words"},
      {"Text vorlesen", "Read Aloud"},
      {"Text von einem Buch in ein anderes kopieren", "Copy to Book"},
      {"Wo finde ich die Einstellungen?", "General Options"},
      {"Wort suchen", "Search Word"},
      {"Datei öffnen", "Open Books"},
      {"Aufzählung", "Write List"},
      {"wer kann meine Notizen lesen", "Stored Notes"},
  };
  tagTAV* help = Open();
  ASSERT_TRUE(help) << Tav_GetErrorA();
  // Both operands are constant vectors of the same type, so the loop refers to the chosen table
  // without copying it.
  for (const auto& [question, destination] : GetParam() == kUsEnglish ? kEnglish : kGerman) {
    // Turns the destination into the heading in the tested language: "Print Pages" becomes the
    // query "[destination,Print Pages]", and the heading of the record it finds is what the
    // question has to lead to.
    const std::string heading = FindHeading(help, ("[destination," + destination + "]").c_str());
    // Without this check, a misspelled destination would give an empty heading, which would equal
    // the result of a question that finds nothing.
    ASSERT_NE(heading, "") << destination;
    EXPECT_EQ(FindBestTopic(help, question), heading) << question;
  }
}

TEST_P(Help, EveryDialogOfTheReaderHasATopic) {
  // The number of a dialog's topic text is this number plus that of the dialog, so dialog 200
  // needs text 25200. A new dialog therefore needs a text in the resources as well as a topic in
  // the help.
  constexpr uint32_t kFirstDialogTopic = 25000;
  // These are the splash screen and the progress dialogs. They have no help, because F1 doesn't work while
  // they are displayed.
  const std::set<uint32_t> without{118, 10019, 10020, 10021, 10022};
  const uikit::ResourceModule* module = uikit::LoadLocaleDLL(nullptr, GetParam(), "Bqr%s%s");
  // Only the presence of the text is checked here. AllTopicsOfAllModulesExist checks that such a
  // text leads to a record.
  for (const uint32_t dialog : desk::Res_ListIds(module->GetHandle(), "dialog"))
    EXPECT_TRUE(without.contains(dialog) || desk::Res_Text(module->GetHandle(), kFirstDialogTopic + dialog))
        << dialog;
}

// The loop over dialogs covers only the Bqr module, so this text of the Zrc module is checked on
// its own. It must be identical in both languages.
TEST_P(Help, QueryLinkPasswordHasATopic) {
  EXPECT_STREQ(uikit::LoadLocaleDLL(nullptr, GetParam(), "Zrc%s%s")->GetString(35023),
               "[Group Reader-35023]");
}

// The first record of each topic about a dialog must contain the menu command that opens the dialog.
TEST_P(Help, TopicsAboutDialogsSayWhereToClick) {
  // Destinations of the topics that must not contain a menu path.
  const QSet<QString> withoutCommand{"Locate Infobase", "Outside Links", "Password"};
  // Matches the line of a topic whose group starts with Reader-25 or Reader-35, which covers
  // dialogs 0 to 999 and 10000 to 10999. The first lookahead finds the group wherever it stands in
  // the line. Group 1 is the destination. The next line has to start with <CR> and is skipped.
  // Group 2 is the text up to the next record, an empty line or the end. That end is only looked
  // at, not consumed, so that the following record can match too.
  const QRegularExpression topic(
      "<RD:Topic(?=[^\\n]*\"Reader-[23]5)[^\\n]*<JD:([^>]*)>[^\\n]*\\n<CR>[^\\n]*\\n(.*?)\\n(?=<RD|\\n|$)",
      QRegularExpression::DotMatchesEverythingOption);
  int count = 0;
  for (const auto& [file, text] : ReadFlatFiles(GetParam())) {
    for (const QRegularExpressionMatch& match : topic.globalMatch(text)) {
      const QString destination = match.captured(1);
      // Exactly one of the two must be true. A topic fails if it has no path such as "File >
      // Print" and isn't in the set, but also if it is in the set and has a path, so the
      // exceptions can't become outdated unnoticed.
      EXPECT_NE(match.captured(2).contains(" > "), withoutCommand.contains(destination))
          << file << ": " << destination.toStdString();
      ++count;
    }
  }
  // Guards against a change in the format of the flat files that would keep the pattern from
  // matching.
  EXPECT_GT(count, 50);
}

// Checks all menu paths. In German, also checks captions after words such as "Option" and "Wählen Sie". All
// other quoted text is ignored, because it doesn't have to be a caption.
TEST_P(Help, QuotedCaptionsExist) {
  const bool isEnglish = GetParam() == kUsEnglish;
  // In English, a path is recognized by the code for bold text or a link in front of it. In
  // German, it is recognized by its quotation marks. There, group 1 is a caption after one of the
  // listed words, or after a verb with "Sie" and up to three lowercase words; group 2 is any other
  // quotation that contains " > ". "ktivieren" covers both "Aktivieren" and "deaktivieren".
  const QRegularExpression quoted(
      isEnglish ? "<(?:BD\\+|JL:[^>]*)>([^<]* > [^<]*)<"
                : "(?:(?:Option|Schaltfläche|Kontrollkästchen|Seite|Dialog|Menü|Befehl|Dateityp) |"
                  "(?:[Ww]ählen|[Kk]licken|ktivieren|[Öö]ffnen) Sie (?:[a-zäöüß]+ ){0,3})„([^“]*)“|"
                  "„([^“]* > [^“]*)“");
  // captions of other programs, and entries that contain the type of an object
  const QSet<QString> others{"Schnellspeicherung zulassen", "Erscheinungsbild", "Als HyperGraphic laden",
                             "Als Bild laden"};
  // The exceptions are compared literally, so they must be written without mnemonics and "...".
  const QSet<QString> captions = ListCaptions(GetParam()) + others;
  int count = 0;
  for (auto& [file, text] : ReadFlatFiles(GetParam())) {
    // Removes the codes, which could otherwise stand inside a quotation or between it and the word
    // before it. A doubled "<<" stands for the character itself: the two lookarounds spare it, and
    // afterwards it becomes a single one. The English text keeps its codes, because its pattern
    // depends on them.
    if (!isEnglish) text.remove(QRegularExpression("(?<!<)<(?!<)[^>]*>")).replace("<<", "<");
    for (const QRegularExpressionMatch& match : quoted.globalMatch(text)) {
      // Only one of the two German groups takes part in a match, and the last captured index is
      // the number of that group. In English it is always 1. Each part of a path is looked up by
      // itself, so "File > Print" counts as two captions.
      for (const QString& caption : match.captured(match.lastCapturedIndex()).split(" > ")) {
        EXPECT_TRUE(captions.contains(caption)) << file << ": " << match.captured().toStdString();
        ++count;
      }
    }
  }
  EXPECT_GT(count, 100);
}

// Runs each test above twice. 1031 is German.
INSTANTIATE_TEST_SUITE_P(Languages, Help, testing::Values(kUsEnglish, 1031));

}  // namespace
