// Tests the common features of all dialogs for named items, and the dialogs for highlighters, fields and
// groups.
#include "common/registry_options.h"
#include "common/test_message_matching.h"
#include "dialogs/testing/dialog_fixture.h"
#include "platform/desk/property_sheet.h"
#include "reader/editing/format_dialogs/stored_style.h"
#include "reader/editing/format_dialogs/text_and_table_format_dialogs.h"
#include "reader/editing/item_kinds/style_and_bookmark_kinds.h"
#include "reader/editing/named_items/style_and_bookmark_dialogs.enu.h"
#include "reader/editing/named_items/style_and_bookmark_dialogs.h"
#include "reader/editing/style_list/style_entries.h"
#include "reader/editing/style_list/style_list.h"

namespace reader {
namespace {

using common::HasMessage;

using namespace dialogs::test;

enum { kName = 100, kNew = 159, kDelete, kRename, kList = 186, kSelectedRecords = 218, kTaggedRecords };

struct DialogCase {
  const char* proposal;
  int32_t dialog, newDialog;
  const NamedItemKind* kind;
  void (*run)(tagTAV* infobase, ZWND document);
};
tagTAVID chosen;
const DialogCase kDialogCases[] = {
    {"Highlighter", 135, 136, &kHighlighters,
     [](tagTAV* infobase, ZWND) { HighlighterDialog(nullptr, infobase, nullptr, &chosen, nullptr, 0); }},
    {"Field", 132, 133, &kFields,
     [](tagTAV* infobase, ZWND) { FieldDialog(nullptr, infobase, nullptr, &chosen, {}, 0); }},
    {"Group", 138, 139, &kGroups,
     [](tagTAV* infobase, ZWND document) { GroupDialog(nullptr, infobase, nullptr, document); }},
    {"Style", 10010, 10011, &kCharStyles, [](tagTAV* infobase, ZWND document) {
       StyleDialog(nullptr, infobase, nullptr, document, 0, kCharStyleKind);
     }}};

class Items : public DialogTest {
 protected:
  Items() { StyleList_Initialize(); }

  static void RenameTo(ZWND dialog, const std::string& name) {
    ExpectDialog(kRenameDialog, [&](ZWND rename) {
      TypeInto(rename, kName, name);
      ClickControl(rename, kIdOk);
    });
    ClickControl(dialog, kRename);
  }

  // Enters a name in the dialog that `button` opens. Expects that the name is rejected but remains in its
  // text field. Returns the error message.
  static std::string EnterRejectedName(ZWND dialog, int32_t button, int32_t opened, const std::string& name) {
    ExpectDialog(opened, [&](ZWND asking) {
      TypeInto(asking, kName, name);
      GetMessageAfterClick(asking, kIdOk);
      EXPECT_EQ(Dlg_Text(asking, kName), name);
      ClickControl(asking, kIdCancel);
    });
    ClickControl(dialog, button);
    return GetMessageBoxTexts().back();
  }

  static std::vector<std::string> GetListedNames(ZWND dialog, int list = kList) {
    std::vector<std::string> names;
    for (int row = 0; row < List_Count(dialog, list); ++row) names.push_back(List_Text(dialog, list, row));
    return names;
  }
};

class EveryKind : public Items, public testing::WithParamInterface<size_t> {
 protected:
  void AddItemWithProposedName(ZWND dialog, int number) {
    ExpectDialog(case_.newDialog, [&](ZWND asking) {
      EXPECT_EQ(Dlg_Text(asking, kName), GetNumberedName(number));
      ClickControl(asking, kIdOk);
    });
    ClickControl(dialog, kNew);
  }
  std::string GetNumberedName(int number) const { return case_.proposal + (" " + std::to_string(number)); }
  bool Has(const std::string& name) const { return case_.kind->HasName(infobase_, name); }

  const DialogCase& case_ = kDialogCases[GetParam()];
};
INSTANTIATE_TEST_SUITE_P(Items, EveryKind, testing::Range(size_t{0}, std::size(kDialogCases)));

TEST_P(EveryKind, CanBeAddedRenamedAndDeleted) {
  ShowRecords({"text"});
  ExpectDialog(case_.dialog, [&](ZWND dialog) {
    EXPECT_FALSE(Dlg_IsEnabled(dialog, kDelete) || Dlg_IsEnabled(dialog, kRename));
    AddItemWithProposedName(dialog, 1);
    std::string shouted = GetNumberedName(2);
    std::ranges::transform(shouted, shouted.begin(), ::toupper);
    RenameTo(dialog, shouted);
    AddItemWithProposedName(dialog, 1);
    AddItemWithProposedName(dialog, 3);
    EXPECT_THAT(EnterRejectedName(dialog, kNew, case_.newDialog, GetNumberedName(2)), HasSubstr("already"));
    EXPECT_THAT(EnterRejectedName(dialog, kRename, kRenameDialog, GetNumberedName(1)),
                HasSubstr("cannot be renamed"));
    RenameTo(dialog, GetNumberedName(3));
    RenameTo(dialog, "Third");
    EXPECT_THAT(GetMessageAfterClick(dialog, kDelete), HasSubstr("\"Third\""));
    EXPECT_TRUE(Has("Third"));
    GetMessageAfterClick(dialog, kDelete, "Yes");
    ClickControl(dialog, kIdCancel);
  });
  case_.run(infobase_, document_);
  EXPECT_TRUE(Has(GetNumberedName(1)) && Has(GetNumberedName(2)));
  EXPECT_FALSE(Has(GetNumberedName(3)) || Has("Third"));
}

TEST_P(EveryKind, RenamesAndDeletesTheSelectedItemEvenIfItWasRenamed) {
  ShowRecords({"text"});
  ExpectDialog(case_.dialog, [&](ZWND dialog) {
    AddItemWithProposedName(dialog, 1);
    AddItemWithProposedName(dialog, 2);
    // Another user renames the selected item to "Old", and gives its name to the other item.
    const auto renameElsewhere = [&](const std::string& selected, const std::string& otherItem) {
      RequireSuccess(Tav_CommitA(infobase_, nullptr, nullptr));
      tagTAV* other = OpenAsOtherUser(2);
      RequireSuccess(case_.kind->rename(other, selected.c_str(), "Old"));
      RequireSuccess(case_.kind->rename(other, otherItem.c_str(), selected.c_str()));
      RequireSuccess(Tav_CommitA(other, nullptr, nullptr));
    };
    ExpectDialog(kRenameDialog, [&](ZWND rename) {
      renameElsewhere(GetNumberedName(2), GetNumberedName(1));
      TypeInto(rename, kName, "New");
      ClickControl(rename, kIdOk);
    });
    ClickControl(dialog, kRename);
    EXPECT_TRUE(Has("New") && Has(GetNumberedName(2)));
    EXPECT_FALSE(Has("Old"));
    ExpectDialog(kMessageBox, [&](ZWND) {
      renameElsewhere("New", GetNumberedName(2));
      PressAndReleaseKey(VK_TAB);  // from No to Yes
      PressAndReleaseKey(VK_RETURN);
    });
    ClickControl(dialog, kDelete);
    ClickControl(dialog, kIdCancel);
  });
  case_.run(infobase_, document_);
  EXPECT_TRUE(Has("New"));
  EXPECT_FALSE(Has("Old"));
}

TEST_P(EveryKind, CannotBeLockedIfAnotherItemHasReplacedIt) {
  ShowRecords({"text"});
  ExpectDialog(case_.dialog, [&](ZWND dialog) {
    AddItemWithProposedName(dialog, 1);
    AddItemWithProposedName(dialog, 2);
    ClickControl(dialog, kIdCancel);
  });
  case_.run(infobase_, document_);
  RequireSuccess(Tav_CommitA(infobase_, nullptr, nullptr));
  const std::string first = GetNumberedName(1), second = GetNumberedName(2);
  tagTAVID id;
  RequireSuccess(case_.kind->getId(infobase_, second.c_str(), &id));
  EXPECT_EQ(case_.kind->FindName(infobase_, id), second);
  tagTAV* other = OpenAsOtherUser(2);
  RequireSuccess(case_.kind->remove(other, second.c_str()));
  RequireSuccess(case_.kind->rename(other, first.c_str(), second.c_str()));
  RequireSuccess(Tav_CommitA(other, nullptr, nullptr));
  EXPECT_EQ(case_.kind->LockForEditing(infobase_, id), TAV_NOT_FOUND);
}

TEST_P(EveryKind, IsUnlockedAfterFailedRenaming) {
  ShowRecords({"text"});
  ExpectDialog(case_.dialog, [&](ZWND dialog) {
    AddItemWithProposedName(dialog, 1);
    AddItemWithProposedName(dialog, 2);
    RequireSuccess(Tav_CommitA(infobase_, nullptr, nullptr));
    EXPECT_THAT(EnterRejectedName(dialog, kRename, kRenameDialog, GetNumberedName(1)),
                HasSubstr("already exists"));
    EXPECT_THAT(GetMessageAfterClick(dialog, kDelete), HasSubstr(GetNumberedName(2))) << "still selected";
    ClickControl(dialog, kIdCancel);
  });
  case_.run(infobase_, document_);
  EXPECT_EQ(case_.kind->rename(OpenAsOtherUser(2), GetNumberedName(2).c_str(), "Theirs"), TAV_OK);
}

TEST_P(EveryKind, ShowsErrorOfManager) {
  ShowRecords({"text"});
  ExpectDialog(case_.dialog, [&](ZWND dialog) {
    EXPECT_THAT(EnterRejectedName(dialog, kNew, case_.newDialog, "Mine"), HasSubstr("cannot be added. "));
    ClickControl(dialog, kIdCancel);
  });
  case_.run(OpenAsOtherUser(1), document_);
}

TEST_F(Items, RenamedItemsGetTheirNewNameInTheDefaultQuery) {
  const auto write = [](tagTAV* infobase, const std::string& query) {
    RequireSuccess(
        Tav_WritePropertyA(infobase, nullptr, 0, "QRY", query.data(), static_cast<uint32_t>(query.size())));
  };
  book_->AddField("Price", "");
  ShowRecords({"text"});
  const struct {
    const char *locale, *query, *newName, *newQuery;
  } cases[] = {{"1033", "[field price: <9] price", "Price, net", "[Field 'Price, net': <9] price"},
               // The dialog for the default query adds the name of a query component.
               {"1031", "[CQC:Brixa Advanced Query Component][Feld 'Price, net': 9]", "Cost",
                "[CQC:Brixa Advanced Query Component][Feld 'Cost': 9]"},
               // English keywords stay, because some readers don't understand German ones.
               {"1031", "[Field Cost: 9]", "Price", "[Field Price: 9]"}};
  for (const auto& [locale, query, newName, newQuery] : cases) {
    ASSERT_TRUE(common::WriteOption(common::kUserRoot, "Software\\Brixa\\4", "DefaultLocale", locale));
    write(infobase_, query);
    ExpectDialog(132, [name = newName](ZWND dialog) {
      RenameTo(dialog, name);
      ClickControl(dialog, kIdCancel);
    });
    FieldDialog(nullptr, infobase_, nullptr, &chosen, {}, 0);
    char now[100] = "";
    RequireSuccess(Tav_ReadPropertyA(infobase_, nullptr, 0, "QRY", now, sizeof now, nullptr));
    EXPECT_STREQ(now, newQuery);
  }

  RequireSuccess(Tav_CommitA(infobase_, nullptr, nullptr));
  write(OpenAsOtherUser(2), "[Field Price: 1]");
  ExpectDialog(132, [](ZWND dialog) {
    EXPECT_THAT(EnterRejectedName(dialog, kRename, kRenameDialog, "Cost"), HasSubstr("cannot be renamed"));
    ClickControl(dialog, kIdCancel);
  });
  FieldDialog(nullptr, infobase_, nullptr, &chosen, {}, 0);
  EXPECT_TRUE(kFields.HasName(infobase_, "Price"));
}

TEST_F(Items, WritesOnlyChangedFormatOfHighlighter) {
  book_->AddHighlighter("Amber", "bold=1");
  book_->AddHighlighter("Odd", "size=211 italic=1");
  ShowRecords({"text"});
  constexpr int kFormat = 162, kStrikeout = 197;
  const tagTAVID odd = book_->names["Odd"];
  tagTAVCHARA before{.size = sizeof before}, after = before;
  RequireSuccess(Tav_ReadHighlighterA(infobase_, &odd, &before));
  ExpectDialog(135, [&](ZWND dialog) {
    ExpectDialog(kSheetDialog, [](ZWND sheet) { ClickControl(sheet, kIdOk); });
    ClickControl(dialog, kFormat);
    ExpectNothingStored();
    ExpectDialog(kSheetDialog, [](ZWND sheet) {
      EXPECT_EQ(Wnd_GetText(sheet), "Highlighter: Odd");
      ClickControl(Sheet_CurrentPage(sheet), kStrikeout);
      ClickControl(sheet, kIdOk);
    });
    ClickControl(dialog, kFormat);
    ClickControl(dialog, kIdOk);
  });
  ASSERT_TRUE(HighlighterDialog(nullptr, infobase_, nullptr, &chosen, &odd, 0));
  EXPECT_EQ(chosen, odd);
  RequireSuccess(Tav_ReadHighlighterA(infobase_, &odd, &after));
  EXPECT_EQ(std::popcount(after.mask ^ before.mask), 1);
  EXPECT_EQ(after.fontSize, 211);

  ExpectDialog(135, [&](ZWND dialog) {
    ExpectDialog(kSheetDialog, [](ZWND sheet) {
      ClickControl(Sheet_CurrentPage(sheet), kStrikeout);
      EXPECT_THAT(GetMessageAfterClick(sheet, kIdOk),
                  HasMessage(msg::kCannotChangeHighlighterFormat, "bqrenu4"));
      ClickControl(sheet, kIdCancel);
    });
    ClickControl(dialog, kFormat);
    ClickControl(dialog, kIdCancel);
  });
  EXPECT_FALSE(HighlighterDialog(nullptr, OpenAsOtherUser(1), nullptr, &chosen, nullptr, 0));
}

// An item that defines a format, with functions that edit it in its dialog, read it and write it.
struct Definition {
  std::string name;
  const NamedItemKind* kind;
  std::function<void(const tagTAVID&)> edit;
  std::function<int32_t(tagTAV*, const tagTAVID&, StoredStyle*)> read, write;
};

TEST_F(Items, KeepsFormatChangesOfOtherUsers) {
  constexpr int kStrikeout = 197;
  const auto editInDialog = [&](int32_t number, int modify, auto run) {
    return [=, this](const tagTAVID&) {
      ExpectDialog(number, [&](ZWND dialog) {
        ClickControl(dialog, modify);
        EXPECT_TRUE(Dlg_IsEnabled(dialog, kIdOk)) << "the renamed item is selected";
        ClickControl(dialog, kIdCancel);
      });
      run(infobase_, document_);
    };
  };
  std::vector<Definition> definitions{{"Amber", &kHighlighters, editInDialog(135, 162, kDialogCases[0].run),
                                       [](tagTAV* infobase, const tagTAVID& id, StoredStyle* style) {
                                         return Tav_ReadHighlighterA(infobase, &id, &style->character);
                                       },
                                       [](tagTAV* infobase, const tagTAVID& id, StoredStyle* style) {
                                         return Tav_WriteHighlighterA(infobase, &id, &style->character);
                                       }},
                                      {"Author", &kFields, editInDialog(132, 163, kDialogCases[1].run),
                                       [](tagTAV* infobase, const tagTAVID& id, StoredStyle* style) {
                                         return Tav_ReadFieldA(infobase, &id, &style->character, nullptr);
                                       },
                                       [](tagTAV* infobase, const tagTAVID& id, StoredStyle* style) {
                                         return Tav_WriteFieldA(infobase, &id, &style->character, 0);
                                       }}};
  for (const auto& [name, kind] : {std::pair{"Loud", kCharStyleKind},
                                   {"Web", kLinkStyleKind},
                                   {"Quote", kParaStyleKind},
                                   {"Part", kLevelKind}}) {
    definitions.push_back({name, &GetItemKind(kind),
                           [this, name, kind](const tagTAVID& id) {
                             ModifyStyleFormat(nullptr, {infobase_, id, kind, name, 0, {}});
                           },
                           [kind](tagTAV* infobase, const tagTAVID& id, StoredStyle* style) {
                             return ReadStyle(infobase, id, kind, style);
                           },
                           [kind](tagTAV* infobase, const tagTAVID& id, StoredStyle* style) {
                             return WriteStyle(infobase, id, kind, *style);
                           }});
  }
  book_->AddHighlighter("Amber", "size=211");
  book_->AddField("Author", "size=211");
  book_->AddCharStyle("Loud", "size=211");
  book_->AddLinkStyle("Web", "size=211");
  book_->AddParaStyle("Quote", "size=211");
  book_->AddLevel("Part", "size=211");
  ShowRecords({"text"});

  tagTAV* other = OpenAsOtherUser(2);
  for (const Definition& definition : definitions) {
    SCOPED_TRACE(definition.name);
    const tagTAVID id = book_->names[definition.name];
    const auto writeSize = [&](int32_t size) {
      StoredStyle theirs;
      RequireSuccess(definition.read(other, id, &theirs));
      theirs.character.fontSize = size;
      RequireSuccess(definition.write(other, id, &theirs));
    };
    ExpectDialog(kSheetDialog, [&](ZWND sheet) {
      writeSize(333);
      ClickControl(Sheet_CurrentPage(sheet), kStrikeout);
      EXPECT_THAT(GetMessageAfterClick(sheet, kIdOk), HasSubstr("not be changed"));
      writeSize(444);
      RequireSuccess(definition.kind->rename(other, definition.name.c_str(), "Renamed"));
      RequireSuccess(Tav_CommitA(other, nullptr, nullptr));
      ClickControl(sheet, kIdOk);
    });
    definition.edit(id);
    RequireSuccess(Tav_CommitA(infobase_, nullptr, nullptr));
    RequireSuccess(Tav_RefreshInfobase(other));
    StoredStyle stored;
    RequireSuccess(definition.read(other, id, &stored));
    EXPECT_EQ(stored.character.fontSize, 444);
    EXPECT_TRUE(stored.character.mask & TAVCHAR_STRIKEOUT);
  }
}

TEST_F(Items, HidesAndRejectsFieldsOfNotesAndPopups) {
  for (const char* name : {"Author", "nOTE", "Place", "Title"}) book_->AddField(name, "");
  ShowRecords(
      {"{field Title}{field nOTE}a{field Place}b{/field Place}c{field Place}d{/field Place}{/field "
       "nOTE}{/field Title}"});
  const tagTAVID title = book_->names["Title"], place = book_->names["Place"];
  ExpectDialog(132, [&](ZWND dialog) {
    EXPECT_THAT(GetListedNames(dialog), ElementsAre("Author", "Place", "Title"));
    EXPECT_THAT(EnterRejectedName(dialog, kNew, 133, "POPUP"), HasMessage(msg::kReservedNames, "bqrenu4"));
    EXPECT_THAT(EnterRejectedName(dialog, kRename, kRenameDialog, "popup"),
                HasMessage(msg::kReservedNames, "bqrenu4"));
    ClickControl(dialog, kIdOk);
  });
  ASSERT_TRUE(FieldDialog(nullptr, infobase_, nullptr, &chosen, std::array{title, place}, 0));
  EXPECT_EQ(chosen, place);

  Select(0, 0, 4);
  ExpectDialog(134, [](ZWND dialog) { ClickControl(dialog, kIdOk); });
  EXPECT_THAT(RemoveFieldDialog(nullptr, infobase_, nullptr, document_), ElementsAre(place));
  ExpectNothingStored();
  RequireSuccess(Document_AddFields(document_, &book_->names["Author"], 1));
  ExpectDialog(134, [](ZWND dialog) { ClickControl(dialog, 159); });
  EXPECT_THAT(RemoveFieldDialog(nullptr, infobase_, nullptr, document_),
              ElementsAre(book_->names["Author"], place, title));
}

TEST_F(Items, IndexesNewFieldAccordingToItsType) {
  ShowRecords({"text"});
  constexpr int kType = 175, kIndexing = 176, kPhrases = 197;
  const struct {
    int type, indexing;
    uint32_t options;
    uint32_t shown;
  } cases[] = {{0, 0, 0x15, msg::kStandardIndexing},
               {0, 2, 0x10, msg::kNotIndexed},
               {1, 0, 6, msg::kStandardIndexing},
               {3, 0, 134, msg::kStandardIndexing},
               {3, 1, 6, msg::kTwoDigitYears}};
  for (const auto& field : cases) {
    ExpectDialog(132, [&](ZWND dialog) {
      ExpectDialog(133, [&](ZWND asking) {
        ClickControl(asking, kPhrases);
        for (const auto& [list, steps] : {std::pair{kType, field.type}, {kIndexing, field.indexing}}) {
          Dlg_FocusControl(asking, list);
          for (int step = 0; step < steps; ++step) PressAndReleaseKey(VK_DOWN);
        }
        ClickControl(asking, kIdOk);
      });
      ClickControl(dialog, kNew);
      const std::string shown = Dlg_Text(dialog, 133);
      EXPECT_THAT(shown, HasMessage(field.shown, "bqrenu4"));
      EXPECT_EQ(common::ContainsMessage(shown, msg::kWithIndexedPhrases, "bqrenu4"),
                (field.options & 0x10) != 0);
      ClickControl(dialog, kIdOk);
    });
    ASSERT_TRUE(FieldDialog(nullptr, infobase_, nullptr, &chosen, {}, 0));
    uint32_t type = 0, options = 0;
    RequireSuccess(Tav_GetFieldType(infobase_, &chosen, &type));
    RequireSuccess(Tav_GetFieldIndexOptions(infobase_, &chosen, &options));
    EXPECT_EQ(type, field.type + 1);
    EXPECT_EQ(options, field.options);
  }
}

TEST_F(Items, WritesDatePictureOnlyIfChanged) {
  tagTAVCHARA format{.size = sizeof format, .mask = TAVCHAR_SIZE, .fontSize = 211};
  tagTAVID born;
  RequireSuccess(Tav_AddFieldA(infobase_, "Born", 4, 134, &format, 2, nullptr, &born));
  ShowRecords({"text"});
  for (const bool chooses : {false, true}) {
    ExpectDialog(132, [&](ZWND dialog) {
      ExpectDialog(kSheetDialog, [&](ZWND sheet) {
        ASSERT_TRUE(Sheet_SelectPage(sheet, 1));
        EXPECT_EQ(List_SelectedIndex(Sheet_CurrentPage(sheet), kList), 2);
        Dlg_FocusControl(Sheet_CurrentPage(sheet), kList);
        if (chooses) PressAndReleaseKey(VK_DOWN);
        ClickControl(sheet, kIdOk);
      });
      ClickControl(dialog, 163);
      ClickControl(dialog, kIdCancel);
    });
    FieldDialog(nullptr, infobase_, nullptr, &chosen, {}, 0);
    EXPECT_EQ(Tav_IsModified(infobase_) != 0, chooses);
  }
  uint32_t picture = 0;
  RequireSuccess(Tav_ReadFieldA(infobase_, &born, &format, &picture));
  EXPECT_EQ(picture, 3);
  EXPECT_EQ(format.fontSize, 211);
}

TEST_F(Items, NewHighlighterHasColorThatIsUsedLeast) {
  book_->AddHighlighter("Amber", "back=65535");
  const auto add = [&] {
    ExpectDialog(135, [&](ZWND dialog) {
      ExpectDialog(136, [](ZWND asking) { ClickControl(asking, kIdOk); });
      ClickControl(dialog, kNew);
      ClickControl(dialog, kIdOk);
    });
    tagTAVCHARA format{.size = sizeof format};
    HighlighterDialog(nullptr, infobase_, nullptr, &chosen, nullptr, 0);
    RequireSuccess(Tav_ReadHighlighterA(infobase_, &chosen, &format));
    return format.backColor;
  };
  const uint32_t second = add(), third = add(), fourth = add();
  EXPECT_THAT((std::array{second, third, fourth, add()}),
              ElementsAre(0x00FF00, 0xFFFF00, 0xFF00FF, 0x00FFFF));
}

TEST_F(Items, OffersTaggedRecordsFirstAndRestoresView) {
  for (const char* name : {"Fruit", "Red", "Roots"}) book_->AddGroup(name);
  ShowRecords({"{group Fruit}pear", "{group Roots}leek", "{group Red}beet", "{group Fruit}plum"});
  EXPECT_NE(RunWithTaggedRecordsSelected(document_,
                                         []() -> int32_t {
                                           ADD_FAILURE();
                                           return 0;
                                         }),
            0);
  ExpectDialog(138, [](ZWND dialog) {
    EXPECT_FALSE(Dlg_IsEnabled(dialog, kTaggedRecords));
    EXPECT_THAT(Dlg_Text(dialog, kSelectedRecords), HasSubstr("The curr"));
    ClickControl(dialog, kIdOk);
  });
  EXPECT_TRUE(GroupDialog(nullptr, infobase_, nullptr, document_).value().selectionOnly);

  for (const uint32_t record : {0, 2, 3}) {
    Select(record, 0, 0);
    RequireSuccess(Document_SetTagRecord(document_, true));
  }
  Select(1, 1, 3);
  ExpectDialog(140, [](ZWND dialog) {
    EXPECT_THAT(GetListedNames(dialog, 187), ElementsAre("Fruit", "Red"));
    PressAndReleaseKey(VK_DOWN);
    ClickControl(dialog, kSelectedRecords);
    EXPECT_THAT(GetListedNames(dialog), ElementsAre("Roots"));
    ClickControl(dialog, kTaggedRecords);
    ClickControl(dialog, kIdOk);
  });
  const GroupChoice choice = UngroupDialog(nullptr, infobase_, nullptr, document_).value();
  EXPECT_EQ(choice.group, book_->names["Red"]);
  EXPECT_FALSE(choice.selectionOnly);
  EXPECT_EQ(Document_GetRecordCount(document_), 4);
  EXPECT_THAT((std::array{Document_GetCaretRecord(document_), Document_GetAnchorPos(document_),
                          Document_GetCaretPos(document_)}),
              ElementsAre(1, 1, 3));
  ExpectNothingStored();
}

}  // namespace
}  // namespace reader
