// Starts the complete reader for tests, and creates infobases with links.
#pragma once

#include <gmock/gmock.h>

#include "common/link_data.h"
#include "controls/document/testing/sample_infobase.h"
#include "controls/queries.h"
#include "dialogs/links/embedded_file_links.h"
#include "platform/desk/main_window.h"
#include "platform/desk/testing/ui_driver.h"
#include "platform/test_program_recorder.h"
#include "reader/shell/app/reader_startup.h"
#include "reader/shell/main_window_api.h"
#include "reader/view/link_navigation.h"
#include "uikit/commands/command_manager.h"

namespace reader::test {

using namespace desk;
using namespace desk::test;
using common::LinkType;
using document::RequireSuccess;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;

// Encodes a query in the form that links store. `size` passes the capacity in and the encoded
// length out, and the result is cut to this length.
inline std::string EncodeQuery(const std::string& query) {
  std::string stored(4 * query.size() + 256, '\0');
  auto size = static_cast<uint32_t>(stored.size());
  EXPECT_EQ(Query_EncodeA(nullptr, query.c_str(), stored.data(), &size), 0);
  return stored.substr(0, size);
}

// Owns the bytes and the content of a link, so that tests can alter them, for example to truncate
// the data.
struct Link {
  Link(const common::LinkData& data, const std::string& markup = {})
      : type(data.type),
        bytes(common::WriteLinkData(data).value()),
        content(markup.empty() ? "" : document::MakeStoredText(markup)) {}

  // The record points to `content` of this object, so the Link must outlive it and stay unchanged
  // while it is used.
  tagTAVLINKA ToTavLink() const {
    tagTAVLINKA record = common::MakeLink(type, bytes);
    record.content = content.data();
    record.contentLength = static_cast<uint32_t>(content.size());
    return record;
  }

  LinkType type;
  std::vector<uint8_t> bytes;
  std::string content;
};

// An infobase for tests. The text of record N is "wordN everywhere", and the destination "dN" leads to it.
// AddLinks adds further records at the end.
class Book : public document::SampleInfobase {
 public:
  static constexpr uint32_t kRecords = 6;

  explicit Book(const std::string& path) : SampleInfobase(path) {
    AddField("Popup", "");
    AddLinkStyle("Linked", "underline=1");
    std::vector<std::string> records;
    for (uint32_t i = 0; i < kRecords; ++i) {
      const std::string number = std::to_string(i);
      // The destination must exist before SetRecords stores the text that refers to it.
      AddDestination(("d" + number).c_str());
      records.push_back("{dest d" + number + "}word" + number + " everywhere");
    }
    SetRecords(records);
  }
  // Selects the constructor that adds no fields, destinations or records, so that a test can
  // create its own content first.
  struct Unsaved {};
  Book(const std::string& path, Unsaved) : SampleInfobase(path) {}
  // The infobase is saved only here. Tests therefore create a Book in a block of its own, which
  // must end before the reader opens the file.
  ~Book() { EXPECT_EQ(Tav_CommitA(infobase, nullptr, nullptr), 0); }

  // Adds a record with these links. Each link has the text "link", and they follow each other without a
  // separator. If `token` is TXR_NOTE, adds notes instead, each with a paragraph of its own.
  void AddLinks(const std::vector<Link>& links, uint32_t token = TXR_LINK) {
    // The new record goes after the last one, so the infobase must already have a record.
    const tagTAVID last = GetRecordId(GetCount(otherPage).view - 1);
    tagTAVRECORD* record = nullptr;
    RequireSuccess(Tav_CreatePageRecord(otherPage, &last, nullptr, &record, nullptr));
    for (const Link& link : links) {
      if (token == TXR_NOTE && &link != &links.front()) Write(record, "{p}");
      const tagTAVLINKA stored = link.ToTavLink();
      RequireSuccess(Tav_WriteRecordA(record, token, reinterpret_cast<uintptr_t>(&stored), 0));
      // A link encloses its text and needs an end code, but a note stands at a single place and
      // the text merely follows it.
      Write(record, token == TXR_LINK ? "link{/link}" : "link");
    }
    RequireSuccess(Tav_CloseRecord(record, nullptr));
  }

  // Stores an object with one property and returns its ID, which `names` then also contains. The
  // sizes are passed along, so the bytes and the value may contain null characters.
  tagTAVID AddObject(const char* className, const char* name, std::string_view bytes, const char* property,
                     std::string_view value) {
    tagTAVOBJECT* object = nullptr;
    RequireSuccess(
        Tav_CreateObjectA(infobase, className, name, TAVOBJECT_WRITE, nullptr, &names[name], &object));
    RequireSuccess(Tav_WriteObject(object, bytes.data(), static_cast<uint32_t>(bytes.size())));
    RequireSuccess(Tav_CloseObject(object));
    RequireSuccess(Tav_WritePropertyA(infobase, &names[name], dialogs::kObjectProperty, property,
                                      value.data(), static_cast<uint32_t>(value.size())));
    return names[name];
  }
};

// Runs the whole reader within the test process. The constructor only initializes it, and a test
// calls Start once its infobases are saved.
class LinkTest : public DeskTest {
 protected:
  static constexpr int32_t kOpenFileQuestion = 150, kProgramQuestion = 10090, kAddressQuestion = 10091;

  LinkTest() {
    // Keeps files that links open within the folder of the test instead of the user's cache. This
    // must happen before the reader starts.
    setenv("XDG_CACHE_HOME", (currentFolder_ + "/cache").c_str(), 1);
    document::RegisterTestPictures();
    // These dialogs may or may not appear, depending on how long the work takes, so they must not
    // fail a test.
    for (const int32_t progress : {10019, 10021}) AllowDialog(progress);
    EXPECT_TRUE(shell::Brevio_LoadResources({"-l1033"}) && shell::Brevio_InitializeApplication());
    RequireSuccess(Tav_Initialize(0));
    EXPECT_EQ(ZrCtrl_Initialize(0), 0);
  }
  ~LinkTest() override {
    // Shuts down in the reverse order of the constructor, so that the views are gone before the
    // controls and the infobase library.
    shell::Brevio_CleanupInstance();
    ZrCtrl_Terminate();
    Tav_Terminate();
  }

  static void Start(const std::string& book) {
    ASSERT_TRUE(shell::Brevio_InitializeInstance({"-l1033", book}));
    Wnd_Activate(Frame_GetWindow());
    ProcessPendingEvents();
    ASSERT_TRUE(View());
  }

  static ZWND View() { return TavView_GetHwnd(); }
  static ZWND Text() { return TavView_GetHwnd(View(), KX_CONTROL_DOCUMENT); }
  static ZWND GetPopupDocument() { return Popup_GetDocumentHwnd(Popup_GetHwnd()); }

  // Follows the link from the active view, and returns whether that succeeded. Pending events are
  // processed first, so the caller can check windows and painted text at once.
  static bool FollowLink(const Link& link) {
    const tagTAVLINKA record = link.ToTavLink();
    const bool followed = TavView_ExecuteLink(View(), &record, {}, false);
    ProcessPendingEvents();
    return followed;
  }

  static void RunCommand(const char* name) {
    // Sends the command in the same way as a keyboard shortcut, so it passes through the main
    // window and its command handling.
    Wnd_Send(Frame_GetWindow(), WM_COMMAND, CombineWords(uikit::CmdMgr_GetCommandID(name), kFromAccelerator));
    ProcessPendingEvents();
  }

  // Clicks the right edge of the character at this offset.
  static void ClickAt(ZWND document, uint32_t record, uint32_t offset) {
    Document_SetSelection(document, record, offset, record, offset);
    ZRECT place;
    Document_GetRect(document, record, offset, record, offset + 1, &place);
    Click(document, {place.right - 2, place.Center().y});
  }

  static std::string GetBookName(ZWND view) {
    return std::filesystem::path(GetLocator(TavView_GetTav(view))).stem();
  }
  static std::string GetQueryText(ZWND view) { return TavView_GetLastQuery(view).value_or(Query{}).text; }

  // Returns the index of the current record among all records of the infobase, even if the view shows only
  // some of them.
  static uint32_t GetCurrentRecord(ZWND view) {
    const ZWND text = TavView_GetHwnd(view, KX_CONTROL_DOCUMENT);
    const char* const all = "[include:[partition][universe]]";
    tagTAVID id{};
    tagTAVPAGE* page = nullptr;
    tagTAVBINDER* binder = nullptr;
    uint32_t index = 0;
    int32_t flag = 0;
    RequireSuccess(Document_GetRecordID(text, Document_GetCaretRecord(text), &id));
    RequireSuccess(Tav_CreateBinderA(TavView_GetTav(view), "", 1, &all, &page, &binder));
    // Looks the record up by its ID, because the document's own record numbers count only the
    // records that it shows.
    RequireSuccess(Tav_FindRecordByID(page, &id, &index, &flag));
    Tav_DestroyBinder(binder);
    return index;
  }

  // Returns the file name, the record index and the query, such as "one 4 word4".
  static std::string DescribePosition() {
    return GetBookName(View()) + " " + std::to_string(GetCurrentRecord(View())) +
           (GetQueryText(View()).empty() ? "" : " ") + GetQueryText(View());
  }

  static std::string GetShownText(ZWND window) {
    std::string all;
    // Drops everything up to the first space of each painted text. Without a space, `find` returns
    // npos, npos + 1 is 0, and the whole text remains.
    for (const std::string& text : GetPaintedTexts(window)) all += text.substr(text.find(' ') + 1);
    return all;
  }

  static void ClickInNextDialog(int32_t dialog, int32_t button) {
    ExpectDialog(dialog, [button](ZWND window) { ClickControl(window, button); });
  }

  // Initialized before the constructor body, which builds the cache path from it. It remains valid
  // if the reader changes the current folder later.
  const std::string currentFolder_ = std::filesystem::current_path();
  platform::ProgramRecorder programs_;
};

}  // namespace reader::test
