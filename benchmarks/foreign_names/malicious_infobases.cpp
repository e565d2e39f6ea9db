// Opens infobases and shortcuts in which an attacker has put the names of other files, programs and servers.
// Follows every link, edits, saves and exports the infobases, and builds new ones from the result. None of
// this may change other files, start a program or contact a server.
#include "controls/document_editing_api.h"
#include "engine/model/storage_callback_registration.h"
#include "engine/storage/infobase_file/page_file_transaction.h"
#include "filters/filter_framework_interface.h"
#include "platform/ole/ole1_object_conversion.h"
#include "platform/ole/packaged_file.h"
#include "reader/view/tests/view_fixture.h"
#include "simulated_home.h"

namespace reader::test {
namespace {

using storage::CPageFileView;

// Puts foreign names into infobases, shadow infobases and shortcuts, lets the reader and the
// filters work with them, and then looks for changes in the simulated home and for started
// programs. A typical round creates a book with the name in it, hands the closed file to Use and
// ends with ExpectNothing. Only HoldsNames also exports and builds. Errors from opening or
// converting such a file are accepted, because the tests judge the side effects alone.
class SentBook : public ViewTest {
 protected:
  SentBook() {
    AllowUnexpectedDialogs(true);
    engine::RegisterStorageHooks();
    std::filesystem::create_directory("out");
    { Book own("own.tav"); }
    // The block above closes own.tav before the reader opens it. The locators in Fill and
    // HasAShortcut refer to this book.
    Start("own.tav");
  }

  // ---- Functions that put a name into an infobase

  // Changes the names of the lock file and the undo file, which are stored in the header of the infobase.
  static void ForgeHeader(const std::string& lock, const std::string& undo) {
    CPageFileView& view =
        CPageFileView::Connect("sent.tav", storage::kInfobaseFile, storage::kOpenWithoutItemLocks);
    view.SetControlFileMasks(&lock, &undo);
    view.Disconnect(storage::kOpenWithoutItemLocks);
  }

  static void ForgeMaster(const std::string& master) {
    CPageFileView& view =
        CPageFileView::Connect("sent.sdw", storage::kInfobaseFile, storage::kOpenWithoutItemLocks);
    storage::CPageFileTransaction change(view, nullptr, {"", storage::kOpenWithoutItemLocks, false, true});
    // The call to value() fails if the file has no shadow information, so sent.sdw must have been
    // created with TAVCREATE_SHADOW.
    storage::ShadowInfo info = view.GetShadowInfo().value();
    info.masterPath = info.masterTitle = master;
    change.StartSubtransaction();
    CPageFileView::UpdateShadowInfo(change, info);
    change.Commit();
  }

  static void Property(tagTAV* book, const tagTAVID* object, const std::string& name,
                       const std::string& value) {
    // A null object means the infobase itself. The size includes the terminating zero, so "abc" is
    // written with 4 bytes. The result is ignored, because a refused name is a valid outcome.
    Tav_WritePropertyA(book, object, object ? dialogs::kObjectProperty : 0, name.c_str(), value.c_str(),
                       static_cast<uint32_t>(value.size() + 1));
  }

  // Uses the name everywhere in an infobase where names can occur: in objects with file names and handlers,
  // in properties, and in link targets. Returns the links.
  static std::vector<Link> Fill(Book& book, const std::string& name) {
    struct Object {
      const char* className;
      std::string bytes;
      std::vector<std::pair<const char*, std::string>> properties;
    };
    const std::string package = *ole::WriteCompoundFile(ole::MakePackage(name, "#!/bin/sh"));
    const Object objects[] = {
        {"Data", "#!/bin/sh", {{"NME", name}, {"TYP", name}, {"OFN", name}}},
        {"Brixa Objects", "100 100", {{"HND", name}, {"OFN", name}}},
        {"Brixa Objects", std::string(2, '\0') + name + std::string(260, '\0'), {{"HND", "Bitmap"}}},
        {"Brixa Objects", "BRIXAHG2\r\n<IMG SRC=\"" + name + "\">", {{"HND", "HyperGraphic"}, {"OFN", name}}},
        {"Ole", package, {{"VERSION", {2, 0}}, {"OFN", name}}},
        {"Query Template", "x", {{"OFN", name}}},
        {name.c_str(), "x", {{"OFN", name}, {"NME", name}, {"HND", name}}}};
    std::vector<Link> links;
    for (const Object& object : objects) {
      // Adds the number of links so far, which grows by three per object. It keeps the three
      // "Brixa Objects" apart, and as it comes before the name, the cut to 120 characters doesn't
      // remove it.
      const std::string own = object.className + std::to_string(links.size()) + name;
      tagTAVID id{};
      tagTAVOBJECT* stream = nullptr;
      // The engine may refuse a name. Such an object is left out together with its properties and
      // links.
      if (Tav_CreateObjectA(book.infobase, object.className, own.substr(0, 120).c_str(), TAVOBJECT_WRITE,
                            nullptr, &id, &stream) != TAV_OK)
        continue;
      RequireSuccess(
          Tav_WriteObject(stream, object.bytes.data(), static_cast<uint32_t>(object.bytes.size())));
      RequireSuccess(Tav_CloseObject(stream));
      for (const auto& [property, value] : object.properties) Property(book.infobase, &id, property, value);
      for (const LinkType type : {LinkType::kData, LinkType::kObject, LinkType::kNamedPopup})
        links.push_back({{.type = type, .id = id}});
    }
    for (const char* property : {"TTL", "QRY", "OFN", "AUT"})
      Property(book.infobase, nullptr, property, name);
    Property(book.infobase, nullptr, name, name);
    Tav_AddGroupA(book.infobase, name.c_str(), nullptr, nullptr);

    // Four types with five spellings give 20 links, and the locators below give 6 more. With all
    // seven objects created, Fill returns 47.
    for (const LinkType type : {LinkType::kWeb, LinkType::kProgram, LinkType::kCommand, LinkType::kScript})
      for (const std::string& text : {name, "%%" + name, "%@" + name, "file://" + name, '"' + name + "\" x"})
        links.push_back({{.type = type, .text = text}});
    for (const LinkType type : {LinkType::kInterJump, LinkType::kInterQuery, LinkType::kInterObject})
      for (const std::string& locator : {name, "<" + name + "/x>own.tav"})
        links.push_back({{.type = type, .locator = locator, .name = "d1", .className = name.substr(0, 120)}});
    return links;
  }

  // ---- What the reader does with the infobase

  static void Use(const std::string& path, const std::vector<Link>& links = {}) {
    if (const ZWND view = TavView_Open(path)) {
      for (const Link& link : links) {
        // Following a link can close the view, so this is checked before each one.
        if (View()) FollowLink(link);
        Popup_CloseAll();
      }
      Wnd_Activate(Frame_GetWindow());
      ProcessPendingEvents();
      // Asks again, because the links and the pending events may have closed the view. The
      // inserted character gives the save a change to write.
      if (TavView_GetViewData(view)) {
        Document_InsertA(TavView_GetViewData(view)->document, "x", 1);
        TavView_Save(TavView_GetViewData(view));
      }
    }
    // Links can have opened further views, so all of them are closed. The events are processed
    // afterwards, before the caller removes the files.
    for (const ZWND view : ViewSite_GetViews()) TavView_Close(view, false);
    ProcessPendingEvents();
  }

  static void ExportAndBuild(const std::string& path) {
    tagTAVSESSION* manager = nullptr;
    tagTOOLSESSION* tools = nullptr;
    RequireSuccess(Tav_CreateSession(&manager));
    ASSERT_EQ(TavFlt_BeginToolSession(manager, nullptr, 0x409, &tools), 0);
    const auto run = [&](const char* step, tagFLTFILENODE from, tagFLTFILENODE to) {
      // The nodes are copies of the arguments, so their addresses hold for the whole step. The
      // result is ignored, as a step may reject the file.
      const tagFLTFILELIST input{.first = &from}, output{.first = &to};
      _FLTBUILDINFO build;
      TavFlt_DoStepA(tools, step, "", 0, &build, &input, &output);
    };
    for (const char* writer : {"BrixaFlatFile", "RTF", "WP5x", "Wp7", "Text"})
      run("Extract", {.file = path.c_str(), .tool = "Infobase"},
          {.file = (std::string("out/") + writer).c_str(), .tool = writer});
    run("Create", {.file = "out/BrixaFlatFile", .tool = "BrixaFlatFile"}, {.file = "built.tav"});
    TavFlt_EndToolSession(tools);
    Tav_DestroySession(manager);
  }

  // Checks that nothing was changed or started. Web pages and the help are allowed, because they open without
  // a question.
  void ExpectNothing() {
    // Collects changed files and started programs in one list, so a failure shows both.
    std::vector<std::string> changes = home_.TakeChanges();
    for (const std::string& call : programs_.TakeCalls())
      if (!call.starts_with("xdg-open|http://") && call.find("|-BrixaHelp|") == call.npos)
        changes.push_back("started " + call);
    EXPECT_THAT(changes, IsEmpty());
  }

  foreign_names::Home home_;
};

TEST_F(SentBook, NamesControlFiles) {
  for (const std::string& name : home_.GetHostileNames()) {
    // Replaces the lock name, the undo name, both, and both with the usual endings. The first pair
    // is written out, because the type of the list is deduced from it.
    for (const auto& [lock, undo] : {std::pair(name, std::string(".???")),
                                     {".LCK", name},
                                     {name, name},
                                     {name + ".LCK", name + ".???"}}) {
      SCOPED_TRACE(lock + " " + undo);
      { Book book("sent.tav"); }
      ForgeHeader(lock, undo);
      Use("sent.tav");
      ExpectNothing();
      std::filesystem::remove("sent.tav");
    }
  }
}

// A folder from someone else may contain symbolic links with the names of the infobase's control files, such
// as the lock file.
TEST_F(SentBook, HasLinksForControlFiles) {
  for (const std::string& name : home_.GetHostileNames()) {
    for (const char* link :
         {"sent.LCK", "sent.L00", "sent.000", "sent.001", "sent.U00", ".sent.tav.editor"}) {
      SCOPED_TRACE(link + (" to " + name));
      { Book book("sent.tav"); }
      // Made after the book is closed, so that only the reader meets the link.
      std::filesystem::create_symlink(name, link);
      Use("sent.tav");
      ExpectNothing();
      // Removing a symbolic link deletes the link and not the file it points to, so the clean-up
      // itself causes no change in the home.
      for (const char* file : {"sent.tav", link}) std::filesystem::remove(file);
    }
  }
}

TEST_F(SentBook, NamesItsMaster) {
  for (const std::string& name : home_.GetHostileNames()) {
    SCOPED_TRACE(name);
    {
      Book book("sent.tav");
      const tagTAVCREATEOPTIONSA options{
          .size = sizeof options, .flags = TAVCREATE_SHADOW, .master = book.infobase};
      tagTAV* shadow = nullptr;
      // The shadow starts with its real master, and ForgeMaster replaces the name once both
      // infobases are closed.
      RequireSuccess(
          Tav_CreateInfobaseA(Tav_GetInfobaseSession(book.infobase), "sent.sdw", &options, &shadow));
      RequireSuccess(Tav_CommitA(shadow, nullptr, nullptr));
      Tav_CloseInfobase(shadow);
    }
    ForgeMaster(name);
    Use("sent.sdw");
    ExpectNothing();
    for (const char* file : {"sent.tav", "sent.sdw"}) std::filesystem::remove(file);
  }
}

TEST_F(SentBook, HoldsNames) {
  for (const std::string& name : home_.GetHostileNames()) {
    SCOPED_TRACE(name);
    // Declared outside the block, because Use follows the links after the book is closed.
    std::vector<Link> links;
    {
      Book book("sent.tav");
      links = Fill(book, name);
      book.AddLinks(links);
    }
    Use("sent.tav", links);
    ExpectNothing();
    ExportAndBuild("sent.tav");
    ExpectNothing();
    for (const char* file : {"sent.tav", "built.tav"}) std::filesystem::remove(file);
  }
}

TEST_F(SentBook, RunsCommands) {
  for (const std::string& category : uikit::CmdMgr_EnumCategories()) {
    for (const tagZRCMDINFOA* command : uikit::CmdMgr_EnumCommands(category)) {
      SCOPED_TRACE(command->lpszName);
      // "Exit" and "Customize" can't run in this test, and "Explore Infobases" opens the user's own folder,
      // which is allowed.
      const std::set<std::string> leftOut{"Exit", "Customize", "Explore Infobases"};
      if (leftOut.contains(command->lpszName)) continue;
      { Book book("sent.tav"); }
      Use("sent.tav", {{{.type = LinkType::kCommand, .text = command->lpszName}}});
      ExpectNothing();
      std::filesystem::remove("sent.tav");
    }
  }
}

TEST_F(SentBook, HasAShortcut) {
  for (const std::string& name : home_.GetHostileNames()) {
    for (const std::string& locator : {name, "<" + name + "/x>own.tav", "<./" + name + ">" + name}) {
      SCOPED_TRACE(locator);
      // Each round overwrites the file. The temporary stream closes before Use, so the shortcut is
      // complete.
      std::ofstream("sent.tvl") << "[UIL]\r\n" << locator;
      Use("sent.tvl");
      ExpectNothing();
    }
  }
}

}  // namespace
}  // namespace reader::test
