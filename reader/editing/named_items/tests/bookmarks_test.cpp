#include "common/test_message_matching.h"
#include "dialogs/testing/dialog_fixture.h"
#include "reader/editing/named_items/style_and_bookmark_dialogs.enu.h"
#include "reader/editing/named_items/style_and_bookmark_dialogs.h"
#include "uikit/base/for_each_name_in_infobase.h"
#include "uikit/error/current_error.h"

namespace reader {
namespace {

using common::HasMessage;

using namespace dialogs::test;

enum { kMove = 159, kDelete, kRename, kNames = 175 };

class Bookmarks : public DialogTest {
 protected:
  Bookmarks() {
    for (const char* name : {"Bookmark 1", "Late"}) book_->AddBookmark(name);
    ShowRecords({"{bookmark Late}zero", "one", "two"});
  }

  std::optional<tagTAVID> OpenDialogAt(uint32_t record, const std::function<void(ZWND)>& steps) {
    Select(record, 0, 0);
    ExpectDialog(125, steps);
    return BookmarkDialog(nullptr, infobase_, nullptr, document_);
  }

  // Returns each bookmark with the number of its record, or with "-" if it isn't set.
  std::string GetPositions() {
    RequireSuccess(Document_Flush(document_));
    RequireSuccess(Tav_UpdateIndexA(infobase_, nullptr, nullptr));
    tagTAVITERATOR* names = nullptr;
    RequireSuccess(Tav_CreateBookmarkIteratorA(infobase_, "*", &names));
    std::string places;
    uikit::ForEachName(names, [&](const char* name) {
      tagTAVID id;
      RequireSuccess(Tav_GetBookmarkIDA(infobase_, name, &id));
      const bool isSet = Document_FirstBookmark(document_, &id) == 0;
      places += name + (":" + (isSet ? std::to_string(Document_GetCaretRecord(document_)) : "-") + " ");
    });
    return places;
  }

  static tagTAVPAGE* GetPage(tagTAV* infobase) {
    const char* all = "[include:[universe]]";
    tagTAVPAGE* page = nullptr;
    tagTAVBINDER* binder = nullptr;
    RequireSuccess(Tav_CreateBinderA(infobase, nullptr, 1, &all, &page, &binder));
    return page;
  }

  static std::string Typed(ZWND dialog) { return Wnd_GetText(Dlg_GetControl(dialog, kNames)); }
  static void TypeName(ZWND dialog, const char* name) {
    Dlg_FocusControl(dialog, kNames);
    PressAndReleaseKey('A', kCtrlModifier);
    TypeCharacters(name);
  }
};

TEST_F(Bookmarks, OkButtonGoesToOrAddsBookmark) {
  EXPECT_EQ(OpenDialogAt(1,
                         [](ZWND dialog) {
                           TypeName(dialog, "lATE");
                           EXPECT_EQ(Dlg_Text(dialog, kIdOk), "Go To");
                           PressAndReleaseKey(VK_RETURN);
                         }),
            book_->names["Late"]);
  OpenDialogAt(0, [](ZWND dialog) {
    EXPECT_EQ(Typed(dialog), "Late");
    ClickControl(dialog, kMove);
  });
  OpenDialogAt(0, [](ZWND dialog) {
    TypeName(dialog, "Early");
    GetMessageAfterClick(dialog, kIdOk);
    ClickControl(dialog, kIdCancel);
  });
  ExpectNothingStored();

  EXPECT_FALSE(OpenDialogAt(1, [](ZWND dialog) {
    EXPECT_EQ(Typed(dialog), "Bookmark 2");
    EXPECT_EQ(Dlg_Text(dialog, kIdOk), "Add");
    EXPECT_FALSE(Dlg_IsEnabled(dialog, kMove));
    ClickControl(dialog, kIdOk);
  }));
  EXPECT_EQ(GetPositions(), "Bookmark 1:- Bookmark 2:1 Late:0 ");
}

TEST_F(Bookmarks, AskBeforeReplacingBookmarkAtCaret) {
  OpenDialogAt(0, [](ZWND dialog) {
    TypeName(dialog, "Bookmark 1");
    GetMessageAfterClick(dialog, kDelete, "Yes");
    EXPECT_EQ(Typed(dialog), "");
    TypeCharacters("Early");
    EXPECT_EQ(GetMessageAfterClick(dialog, kIdOk),
              uikit::FormatResourceString(msg::kReplaceBookmark, {"Late"}));
    GetMessageAfterClick(dialog, kIdOk, "Yes");
  });
  EXPECT_EQ(GetPositions(), "Early:0 ");
  OpenDialogAt(0, [](ZWND dialog) {
    GetMessageAfterClick(dialog, kDelete, "Yes");
    TypeCharacters("Fresh");
    ClickControl(dialog, kIdOk);
  });
  EXPECT_EQ(GetPositions(), "Fresh:0 ");
}

TEST_F(Bookmarks, BookmarkAtCaretIsReplacedEvenIfItWasRenamed) {
  RequireSuccess(Tav_CommitA(infobase_, nullptr, nullptr));
  OpenDialogAt(0, [&](ZWND dialog) {
    TypeName(dialog, "Early");
    ExpectDialog(kMessageBox, [&](ZWND) {
      tagTAV* other = OpenAsOtherUser(2);
      RequireSuccess(Tav_RenameBookmarkA(other, "Late", "Later"));
      RequireSuccess(Tav_CommitA(other, nullptr, nullptr));
      PressAndReleaseKey(VK_TAB);  // from No to Yes
      PressAndReleaseKey(VK_RETURN);
    });
    ClickControl(dialog, kIdOk);
  });
  EXPECT_EQ(GetPositions(), "Bookmark 1:- Early:0 ");
}

TEST_F(Bookmarks, KeepTheirNamesWhenMoved) {
  OpenDialogAt(2, [](ZWND dialog) {
    TypeName(dialog, "late");
    ClickControl(dialog, kMove);
  });
  EXPECT_EQ(GetPositions(), "Bookmark 1:- Late:2 ");
  OpenDialogAt(2, [](ZWND dialog) {
    TypeName(dialog, "Bookmark 1");
    GetMessageAfterClick(dialog, kMove, "Yes");
  });
  EXPECT_EQ(GetPositions(), "Bookmark 1:2 ");
}

TEST_F(Bookmarks, MovingKeepsOnlyLaterUndoSteps) {
  OpenDialogAt(2, [](ZWND dialog) { ClickControl(dialog, kIdOk); });
  Select(2, 0, 0);
  RequireSuccess(Document_InsertA(document_, "typed ", 0));
  Select(1, 0, 3);
  RequireSuccess(Document_Delete(document_, 1, 1));
  OpenDialogAt(2, [](ZWND dialog) {
    TypeName(dialog, "Late");
    ClickControl(dialog, kMove);
  });
  while (Document_CanUndo(document_)) RequireSuccess(Document_Undo(document_));
  EXPECT_EQ(Document_GetCaretRecord(document_), 1u);
  EXPECT_EQ(GetPositions(), "Bookmark 1:- Bookmark 2:2 Late:2 ");
}

TEST_F(Bookmarks, KeepBookmarkAtCaretIfMovingFails) {
  OpenDialogAt(2, [](ZWND dialog) { ClickControl(dialog, kIdOk); });
  RequireSuccess(Document_Flush(document_));
  RequireSuccess(Tav_CommitA(infobase_, nullptr, nullptr));
  RequireSuccess(Tav_RenameBookmarkA(OpenAsOtherUser(2), "Late", "Later"));
  OpenDialogAt(2, [](ZWND dialog) {
    TypeName(dialog, "Late");
    ExpectMessageBox("Yes");
    EXPECT_THAT(GetMessageAfterClick(dialog, kMove), HasMessage(msg::kCannotMoveBookmark, "bqrenu4"));
    ClickControl(dialog, kIdCancel);
  });
  EXPECT_EQ(GetPositions(), "Bookmark 1:- Bookmark 2:2 Late:0 ");
}

TEST_F(Bookmarks, ShadowCanMoveBookmarkOfMaster) {
  const tagTAVCREATEOPTIONSA options{.size = sizeof options, .flags = TAVCREATE_SHADOW, .master = infobase_};
  RequireSuccess(Tav_CreateInfobaseA(Tav_GetInfobaseSession(infobase_), "mine.sdw", &options, &infobase_));
  RequireSuccess(Tav_CommitA(infobase_, nullptr, nullptr));
  RequireSuccess(Document_SetBinderPage(document_, GetPage(infobase_)));
  OpenDialogAt(2, [](ZWND dialog) {
    TypeName(dialog, "Late");
    ClickControl(dialog, kMove);
  });
  EXPECT_EQ(GetPositions(), "Bookmark 1:- Late:2 ");
}

TEST_F(Bookmarks, KeepTheirPositionsAfterError) {
  const auto tryBoth = [](ZWND dialog) {
    EXPECT_THAT(GetMessageAfterClick(dialog, kIdOk), HasMessage(msg::kCannotSetBookmark, "bqrenu4"));
    TypeName(dialog, "Late");
    EXPECT_THAT(GetMessageAfterClick(dialog, kMove), HasMessage(msg::kCannotSetBookmark, "bqrenu4"));
    ClickControl(dialog, kIdCancel);
  };
  RequireSuccess(Tav_LockPageRecords(GetPage(OpenAsOtherUser(2)), 1, 1));
  OpenDialogAt(1, tryBoth);
  Document_SetReadOnly(document_, true);
  OpenDialogAt(2, tryBoth);
  EXPECT_EQ(GetPositions(), "Bookmark 1:- Late:0 ");
}

}  // namespace
}  // namespace reader
