// A publisher releases new editions of an infobase, and readers keep their notes.
#include "common/locale.h"
#include "common/registry_options.h"
#include "engine/model/field_backup_for_new_edition.h"
#include "engine/model/field_definition_cache.h"
#include "engine/model/fields_and_bookmarks.h"
#include "engine/model/test_word_rule.h"
#include "engine/reconcile/record_text_rewriter.h"
#include "engine/reconcile/test_shadow.h"
#include "engine/storage/database_items/infobase_property_storage.h"
#include "engine/storage/database_items/record_sets_merged_with_master.h"
#include "language/record_merging/record_text_merging_interface.h"

namespace engine {
namespace {

using testing::Contains;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;
using testing::StartsWith;

// The helpers record a failed call with a non-fatal expectation and the engine's message, and the
// test then goes on. So later failures of a test can be consequences of the first one that is
// reported.
class ReconcileTest : public ShadowTest {
 protected:
  // Compares just the beginning of the message, because some messages go on with details such as
  // the ID of the record.
  void ExpectFailure(int32_t got, int32_t code, const std::string& text) {
    EXPECT_EQ(got, code);
    EXPECT_THAT(error, StartsWith(text));
  }
  STAVID AddField(tagSRVTAV* tav, const char* name) {
    const Format format;
    STAVID id{};
    EXPECT_EQ(Srv_AddField(tav, name, 1, 5, &format.character, 0, nullptr, &id, &version, error), 0) << error;
    return id;
  }
  void Rename(tagSRVTAV* tav, const char* name, const char* newName, uint32_t kind = SRV_FIELD) {
    EXPECT_EQ(Srv_RenameItem(tav, kind, name, newName, &version, error), 0) << error;
  }
  void Remove(tagSRVTAV* tav, const char* name, uint32_t kind = SRV_FIELD) {
    EXPECT_EQ(Srv_RemoveItem(tav, kind, name, nullptr, &version, error), 0) << error;
  }
  // Collects the names in the order in which the engine reports them, and tests compare this order
  // too. The callback can't capture anything, because it must convert to a plain function pointer,
  // so the vector travels through `user`. The result of the iteration isn't checked: a failure
  // shows up as missing names.
  std::vector<std::string> GetNames(tagSRVTAV* tav, uint32_t kind) {
    std::vector<std::string> names;
    const SrvNameProc add = [](void* user, uint32_t, const char* name) -> int32_t {
      static_cast<std::vector<std::string>*>(user)->push_back(name);
      return 1;
    };
    Srv_Iterate(tav, kind, "", "", "", 0, 1, add, &names, &version, error);
    return names;
  }
  // Returns the text of a record with the names of its fields. "/" is the end of a paragraph, and "!" marks a
  // field whose text is hidden and struck out.
  std::string Describe(tagSRVTAV* tav, const STAVID& id) {
    // The callback gets a single user pointer, but it needs both the infobase, to look up field
    // names, and the text that it builds. The structure passes both.
    struct Shown {
      CInfobase& infobase;
      std::string text;
    } shown{*tav->infobase, {}};
    // A field token with `a` equal to 0 ends a field, otherwise `b` points to the ID of the field
    // that starts. A field that is still open at the end of the record gets no "]", so "[New
    // Master: old 12" is a possible result. Other tokens, such as links and highlighters, leave no
    // trace, so texts that differ only in these look the same here.
    const TXRPROC take = [](void* user, uint32_t token, uintptr_t a, uintptr_t b) {
      auto& [infobase, text] = *static_cast<Shown*>(user);
      if (token == TXR_TEXT)
        text.append(reinterpret_cast<const char*>(a), b);
      else if (token == TXR_END_PARA)
        text += '/';
      else if (token == TXR_FIELD && a == 0)
        text += ']';
      else if (token == TXR_FIELD) {
        const STAVID& id = *reinterpret_cast<const STAVID*>(b);
        tagTAVCHARA format{sizeof format};
        SrvMgr_TxrToSrvChar(GetFieldFormat(infobase, id), format);
        const auto* field = infobase.Get<FieldDefinitions>().Find(id);
        text += '[' + storage::GetName(*field, infobase.GetNameLanguage()) + ": ";
        // Both attributes are required. The mark is written once, directly after the name, as in
        // "[Original Master: !old/]".
        if (format.hidden && format.strikeout) text += '!';
      }
      return 1;
    };
    common::CReadSIF(take, &shown, LoadText(*tav->infobase, GetRecord(*tav->infobase, id)));
    return shown.text;
  }
};

// Covers each way in which the definitions can collide: both infobases add the same name, the
// master renames, deletes or reuses a field that the shadow has redefined, and the reader has
// renamed or removed a field of the master. The reader's name for "Kept" doesn't survive, but the
// removal of the two hidden fields does, even for the one that the master renames.
TEST_F(ReconcileTest, KeepsOwnDefinitionsUnderUniqueNames) {
  for (const char* name : {"Kept", "Renamed", "Gone", "Hidden", "Hidden and renamed"}) AddField(master, name);
  const STAVID chapter = AddLevel(master, "Chapter");
  const STAVID record = Write(master, {}, "text");
  PublishEdition();
  Rewrite(shadow, record, "note", chapter);
  const STAVID notes = AddField(shadow, "Notes");
  AddField(shadow, "Notes (Shadow)");
  AddField(shadow, "Own");
  Rename(shadow, "Kept", "Name of my own");
  // Writing a format gives the shadow its own definition of these two fields under unchanged
  // names. The master then renames one and deletes the other. The first must follow the master's
  // new name "Other", and the second must stay under a name that says it was deleted.
  for (const char* name : {"Renamed", "Gone"}) {
    const Format format;
    STAVID id{};
    ASSERT_EQ(Srv_ReadFieldName(shadow, name, &id, nullptr, nullptr, nullptr, nullptr, &version, error), 0);
    ASSERT_EQ(Srv_WriteField(shadow, &id, &format.character, 0, &version, error), 0) << error;
  }
  Remove(shadow, "Hidden");
  Remove(shadow, "Hidden and renamed");
  Commit(shadow);

  AddField(master, "Notes");
  // This is the name that the shadow's "Gone" must get. It is first in the list because the
  // expected names are sorted, and "1" comes before the "r" of "Master".
  std::vector<std::string> expected = {"Gone (Deleted in Maste10"};
  // These ten fields occupy the plain name and the numbers 1 to 9, so the shadow has to use 10. A
  // number replaces the last characters instead of being appended: "Gone (Deleted in Master)" and
  // "Gone (Deleted in Maste10" both have 24 characters.
  for (const char* end : {")", "1", "2", "3", "4", "5", "6", "7", "8", "9"})
    AddField(master, expected.emplace_back("Gone (Deleted in Master" + std::string(end)).c_str());
  Rename(master, "Renamed", "Other");
  Rename(master, "Hidden and renamed", "Still hidden");
  AddField(master, "Renamed");
  Remove(master, "Gone");
  Remove(master, "Chapter", SRV_LEVEL);
  Commit(master);
  Srv_CloseInfobase(shadow);
  Optimize();  // also removes all traces of deleted items
  OpenShadow();
  Reconcile(0, 0);
  ASSERT_EQ(result, 0) << error;
  Commit(shadow);
  expected.insert(expected.end(),
                  {"Kept", "Notes", "Notes (Shadow)", "Notes (Shadow1", "Other", "Own", "Renamed"});
  EXPECT_EQ(GetNames(shadow, SRV_FIELD), expected);
  char name[TAV_NAME_SIZE];
  // Looks the field up by ID to prove that the reader's "Notes" was renamed and not the master's.
  // "Notes (Shadow)" was already taken by another field of the reader, so the closing parenthesis
  // gives way to a 1.
  ASSERT_EQ(Srv_ReadField(shadow, &notes, name, nullptr, nullptr, nullptr, nullptr, &version, error), 0)
      << error;
  EXPECT_STREQ(name, "Notes (Shadow1");
  const std::vector<std::string> names = GetNames(shadow, SRV_FIELD);
  Write(master, {}, "another edition");
  PublishEdition();
  // The added part of a name comes from a translatable message. Reconciling again under another
  // language must recognize the names that were made before, and not rename the fields a second
  // time. The locale is reset before the assertion, so that a failure can't leave it changed for
  // other tests.
  common::SetMessageLocale(0x407);  // messages are in German now
  Reconcile(0, 0);
  common::SetMessageLocale(0x409);
  ASSERT_EQ(result, 0) << error;
  EXPECT_EQ(GetNames(shadow, SRV_FIELD), names);
  Commit(shadow);
  EXPECT_THAT(GetNames(shadow, SRV_LEVEL), ElementsAre("Normal Level"));
  // The master no longer has the level, so the reader's heading becomes a normal paragraph instead
  // of referring to a level that doesn't exist.
  EXPECT_EQ(GetRecord(*shadow->infobase, record).level, STAVID{});
  EXPECT_EQ(Confirm(shadow), "");
}

// In a new edition, the same level may have a different ID.
TEST_F(ReconcileTest, HeadingWithNotesGetsNewLevelOfMaster) {
  const STAVID chapter = AddLevel(master, "Chapter");
  const STAVID record = Write(master, {}, "Trees", chapter);
  PublishEdition();
  Rewrite(shadow, record, "Trees (mine)", chapter);
  const STAVID part = AddLevel(master, "Part");
  Rewrite(master, record, "Trees", part);
  Remove(master, "Chapter", SRV_LEVEL);
  PublishEdition();
  Reconcile(0);
  ASSERT_EQ(result, 0) << error;
  EXPECT_EQ(GetRecord(*shadow->infobase, record).level, part);
  // The master's words are still "Trees", and only the level is different. The level can be taken
  // over without the reader's help, so the record isn't marked.
  EXPECT_THAT(GetIdsToReconcile(shadow), IsEmpty());
}

// Before reconciling, the reader has added a note to the paragraph and a heading above it.
TEST_F(ReconcileTest, ParagraphWithNotesCanBecomeHeading) {
  const STAVID part = AddLevel(master, "Part"), chapter = AddLevel(master, "Chapter");
  const STAVID record = Write(master, {}, "Trees");
  PublishEdition();
  Rewrite(shadow, record, "Trees (mine)");
  Commit(shadow);
  Rewrite(master, record, "Trees", chapter);
  PublishEdition();
  // This heading is written when the new edition is already published but not yet reconciled. The
  // shadow therefore changes the headings around a record whose level is about to change as well,
  // and the new level must still reach the record.
  Write(shadow, {}, "My part", part);
  Commit(shadow);
  Reconcile(0);
  ASSERT_EQ(result, 0) << error;
  EXPECT_EQ(GetRecord(*shadow->infobase, record).level, chapter);
}

TEST_F(ReconcileTest, MergesTextsThatBothHaveChanged) {
  struct Case {
    // The bits choose the versions that the merged text shows: 4 is the reader's text, 1 the
    // original master's and 2 the new master's. For example, 5 is 4 + 1 and leaves out the new
    // text. With 0 there is nothing to show, so the record keeps its text and remains marked.
    uint32_t options;
    // The expected texts for a record that the new edition has changed, and for one that it has
    // deleted. A deleted record has no new text, so a placeholder stands in for it, and without
    // bit 2 the two cases look alike. The "/" separates versions and doesn't follow the last one.
    std::string changed, deleted;
    STAVID first{}, second{};
  } cases[] = {
      {7, "[Shadow: mine/][Original Master: !old/][New Master: new]",
       "[Shadow: mine/][Original Master: !old/][New Master: <Master Record Removed>]"},
      {6, "[Shadow: mine/][New Master: new]", "[Shadow: mine/][New Master: <Master Record Removed>]"},
      {5, "[Shadow: mine/][Original Master: !old]", "[Shadow: mine/][Original Master: !old]"},
      {4, "[Shadow: mine]", "[Shadow: mine]"},
      {2, "[New Master: new]", "[New Master: <Master Record Removed>]"},
      {0, "mine", "mine"},
  };
  for (Case& each : cases) {
    each.first = Write(master, {}, "old");
    each.second = Write(master, {}, "old");
  }
  PublishEdition();
  for (const Case& each : cases) {
    Rewrite(shadow, each.first, "mine");
    Rewrite(shadow, each.second, "mine");
  }
  Commit(shadow);
  for (const Case& each : cases) {
    Rewrite(master, each.first, "new");
    Destroy(master, each.second);
  }
  PublishEdition();
  // A merge kind of 0 marks the records without merging them. The six cases have two records each,
  // so 12 must be marked.
  Reconcile(0);
  ASSERT_EQ(result, 0) << error;
  EXPECT_EQ(GetIdsToReconcile(shadow).size(), 2 * std::size(cases));
  Commit(shadow);

  // Reconcile the records one by one while a page displays them.
  tagSRVBINDER* binder;
  tagSRVPAGE* page;
  const char* description = "[include:[universe][fulltext]]";
  // The query finds every record, including those that the new edition has deleted but the reader
  // has changed. The function that reconciles a single record addresses it by its index on a page,
  // so the test needs a page that contains them all.
  ASSERT_EQ(Srv_CreateBinder(shadow, "", 1, &description, nullptr, nullptr, &page, &binder, &version, error),
            0)
      << error;
  for (const Case& each : cases) {
    for (const auto& [id, text] :
         {std::pair(each.first, each.changed), std::pair(each.second, each.deleted)}) {
      uint32_t index;
      int32_t place;
      // The index is looked up again for each record, because every successful merge updates the
      // views, including this page.
      ASSERT_EQ(Srv_FindRecordByID(page, &id, &index, &place, &version, error), 0) << error;
      ASSERT_EQ(Srv_ReconcileRecord(page, 1, each.options, index, 0, 0, 0, &version, error), 0) << error;
      EXPECT_EQ(Describe(shadow, id), text);
    }
  }
  // The page has far fewer than 100 records, so reading the position at index 99 fails before
  // anything is merged.
  ExpectFailure(Srv_ReconcileRecord(page, 1, 7, 99, 0, 0, 0, &version, error), 2, "End of data.");
  // The last case has the options 0. The call succeeds for its two records, but returns before
  // merging, so they are the two that are still marked. The other 12 - 2 = 10 count as reconciled.
  const Case& left = *std::rbegin(cases);
  EXPECT_THAT(GetIdsToReconcile(shadow), testing::UnorderedElementsAre(left.first, left.second));
  EXPECT_EQ(GetReconciledIds(shadow).size(), 2 * std::size(cases) - 2);
  // If the reader edits a record, it counts as reconciled.
  Rewrite(shadow, left.first, "both");
  Rewrite(shadow, cases[0].first, "settled");
  Srv_DestroyBinder(binder);
  Commit(shadow);
  EXPECT_THAT(GetIdsToReconcile(shadow), ElementsAre(left.second));
  // `left.first` goes from the records to reconcile to none of the two sets, and `cases[0].first`
  // leaves the reconciled ones. That makes 10 - 1 = 9, which is 12 - 3.
  EXPECT_EQ(GetReconciledIds(shadow).size(), 2 * std::size(cases) - 3);

  // A record that has already been merged isn't merged again.
  const std::string before = Describe(shadow, cases[0].second);
  PublishEdition();
  Reconcile();
  ASSERT_EQ(result, 0) << error;
  EXPECT_EQ(Describe(shadow, cases[0].second), before);
  EXPECT_THAT(GetIdsToReconcile(shadow), IsEmpty());
  Commit(shadow);
  EXPECT_EQ(Confirm(shadow), "");
}

// Each merge removes the versions that the previous merge has added, unless the reader has changed them.
TEST_F(ReconcileTest, MergedTextNeverHasMoreThanThreeVersions) {
  const STAVID record = Write(master, {}, "old 0");
  PublishEdition();
  Rewrite(shadow, record, "mine");
  // A fatal assertion in a lambda ends just the lambda, so the caller goes on to its own
  // expectations even if reconciling has failed.
  const auto publish = [&](int edition) {
    Rewrite(master, record, "old " + std::to_string(edition));
    PublishEdition();
    Reconcile();
    ASSERT_EQ(result, 0) << error;
    Commit(shadow);
  };
  // Edits the stored bytes directly, so that field tokens around the words survive as they would
  // in an editor. `from` must occur in the text, because `replace` throws an exception for a
  // position that wasn't found. The first occurrence is replaced.
  const auto change = [&](const std::string& from, const std::string& to) {
    const std::vector<uint8_t> stored = LoadText(*shadow->infobase, GetRecord(*shadow->infobase, record));
    std::string text(stored.begin(), stored.end());
    Rewrite(shadow, record, text.replace(text.find(from), from.size(), to));
  };
  // After edition 5, for example, the original is "old 4" and the new text is "old 5". If the
  // versions of the previous merge weren't removed, they would become part of the reader's
  // version, and the text would grow with each edition.
  for (int edition = 1; edition <= 10; ++edition) {
    publish(edition);
    const std::string before = std::to_string(edition - 1), now = std::to_string(edition);
    EXPECT_EQ(Describe(shadow, record),
              "[Shadow: mine/][Original Master: !old " + before + "/][New Master: old " + now + "]");
    // The reader changes a word and changes it back. The record has been rewritten twice, but its
    // versions still match the stored hashes. The next merge must therefore recognize and remove
    // them as usual.
    if (edition == 5) change("mine", "mi");
    if (edition == 5) change("mi", "mine");
  }
  change("mine", "my own");
  publish(11);
  EXPECT_EQ(Describe(shadow, record), "[Shadow: my own/][Original Master: !old 10/][New Master: old 11]");
  // Now the hash of the new master's version no longer matches, so this version counts as the
  // reader's text and moves into the shadow's version. The untouched "old 10" is dropped. The
  // original is still "old 11" without the question mark, because it comes from the stored master
  // text and not from the record.
  change("old 11", "old 11?");
  publish(12);
  EXPECT_EQ(Describe(shadow, record),
            "[Shadow: my own/[New Master: old 11?]/][Original Master: !old 11/][New Master: old 12]");

  // If the reader deletes everything except the master's version, the record shows the master's text again,
  // and follows its changes.
  const STAVID mine = *FindFieldId(*shadow->infobase, SRVREC_SHADOW_FIELD, kFieldClass);
  const STAVID masters = *FindFieldId(*shadow->infobase, SRVREC_NEW_MASTER_FIELD, kFieldClass);
  // Copies what is inside the new master's field. The check for the shadow's field is needed
  // because the last merge has nested "old 11?", which has the master's field too, in the reader's
  // version. `SetFormatFromToken` takes the tokens that change formats, and the rewriter outputs
  // these together with the text that follows.
  RecordTextRewriter left;
  ForEachToken(
      LoadText(*shadow->infobase, GetRecord(*shadow->infobase, record)),
      [&](uint32_t token, uintptr_t a, uintptr_t b) {
        if (!left.SetFormatFromToken(token, a, b) && left.IsInField(masters) && !left.IsInField(mine))
          left.WriteWithFormats(token, a, b);
      });
  const std::vector<uint8_t> text = left.FinishText();
  Rewrite(shadow, record, {text.begin(), text.end()});
  EXPECT_EQ(Describe(shadow, record), "[New Master: old 12");
  // No text of the reader is left, so there is nothing to merge. The record takes the master's
  // text without any version fields.
  publish(13);
  EXPECT_EQ(Describe(shadow, record), "old 13");
}

// The table of contents must show the heading of the newest version, but never that of the hidden version.
TEST_F(ReconcileTest, ShowsOneVersionOfMergedHeadingInContents) {
  const STAVID article = AddLevel(master, "Article");
  // A text that starts with the byte 7 is a heading here and gets the level `article`, and the
  // contents show what stands between the two bytes. The new master's heading wins in the first
  // case. In the second case the record was deleted, and in the third the master has a normal
  // paragraph, so the reader's heading is shown.
  struct Case {
    const char *masters, *own, *newer, *shown;
    STAVID id{};
  } cases[] = {
      {"\7Article 2\7 Rent", "\7Article 2\7 Rent, mine", "\7Article 3\7 Rent", "Article 3"},
      {"\7Trees\7", "\7Trees (mine)\7", nullptr, "Trees (mine)"},
      {"Sheds", "\7Sheds\7", "Huts", "Sheds"},
  };
  for (Case& each : cases) each.id = Write(master, {}, each.masters, *each.masters == 7 ? article : STAVID{});
  PublishEdition();
  for (const Case& each : cases) Rewrite(shadow, each.id, each.own, article);
  for (const Case& each : cases) {
    if (each.newer)
      Rewrite(master, each.id, each.newer, *each.newer == 7 ? article : STAVID{});
    else
      Destroy(master, each.id);
  }
  PublishEdition();
  Reconcile();
  ASSERT_EQ(result, 0) << error;
  for (const Case& each : cases) {
    const storage::CBRecord record = GetRecord(*shadow->infobase, each.id);
    EXPECT_EQ(SelectHeading(LoadText(*shadow->infobase, record)), each.shown);
    // The level must also survive in the cases where the new edition has no heading for this
    // record. Otherwise, the reader's heading would disappear from the contents.
    EXPECT_EQ(record.level, article);
  }
}

// If only the target of a link has changed in an edition, the text isn't merged. But the next merge must show
// the text of this edition as the original.
TEST_F(ReconcileTest, TextWithNewMarksIsOriginalOfNextMerge) {
  // The link covers "ol" but not the "d", so the word is split by a token. The words are "old" for
  // each target, and two texts from this function differ in nothing but the target.
  const auto linkTo = [](const char* target) {
    const tagTAVLINKA link{sizeof link, "Jump", 1, target};
    RecordTextRewriter copy;
    copy.SetFormatFromToken(TXR_LINK, reinterpret_cast<uintptr_t>(&link), 0);
    copy.WriteWithFormats(TXR_TEXT, reinterpret_cast<uintptr_t>("ol"), 2);
    copy.SetFormatFromToken(TXR_LINK, 0, 0);
    copy.WriteWithFormats(TXR_TEXT, reinterpret_cast<uintptr_t>("d"), 1);
    const std::vector<uint8_t> text = copy.FinishText();
    return std::string(text.begin(), text.end());
  };
  const STAVID record = Write(master, {}, linkTo("a"));
  PublishEdition();
  Rewrite(shadow, record, "mine");
  // The order matters, because the second round depends on what the first one has stored. The
  // first must leave "mine" without version fields, and the second must still recognize "mine" as
  // the reader's own text and show "old" as the original.
  for (const auto& [text, shown] : {std::pair(linkTo("b"), "mine"),
                                    {"new", "[Shadow: mine/][Original Master: !old/][New Master: new]"}}) {
    Rewrite(master, record, text);
    PublishEdition();
    Reconcile();
    ASSERT_EQ(result, 0) << error;
    EXPECT_EQ(Describe(shadow, record), shown);
  }
}

TEST_F(ReconcileTest, MarkedTextIsNotMergedIfOnlyFormatsAreNew) {
  // The format is masked as bold in both cases, so `false` writes an explicit "not bold" instead
  // of leaving the format out. The two texts thus have the same structure.
  const auto write = [](bool isBold, bool isHighlighted) {
    const tagTAVCHARA format{.size = sizeof format, .mask = TAVCHAR_BOLD, .bold = isBold};
    const STAVID highlighter{99};
    RecordTextRewriter copy;
    copy.SetFormatFromToken(TXR_CHARFORMAT, reinterpret_cast<uintptr_t>(&format), 0);
    copy.SetFormatFromToken(TXR_HIGHLIGHTER, isHighlighted, reinterpret_cast<uintptr_t>(&highlighter));
    copy.WriteWithFormats(TXR_TEXT, reinterpret_cast<uintptr_t>("text"), 4);
    const std::vector<uint8_t> text = copy.FinishText();
    return std::string(text.begin(), text.end());
  };
  const STAVID record = Write(master, {}, write(false, false));
  PublishEdition();
  Rewrite(shadow, record, write(false, true));
  Rewrite(master, record, write(true, false));
  PublishEdition();
  Reconcile();
  ASSERT_EQ(result, 0) << error;
  const std::vector<uint8_t> text = LoadText(*shadow->infobase, GetRecord(*shadow->infobase, record));
  // The result combines the master's bold type with the reader's highlighter. Comparing the bytes
  // also proves that no version fields were added, which a comparison of words would miss.
  EXPECT_EQ(std::string(text.begin(), text.end()), write(true, true));
}

// A number before a tab isn't always an item number. It can also be an amount or a year.
TEST_F(ReconcileTest, KeepsNumberThatBothHaveChanged) {
  const auto write = [](const std::string& number, bool isHighlighted = false) {
    const STAVID highlighter{99};
    RecordTextRewriter copy;
    copy.WriteWithFormats(TXR_TEXT, reinterpret_cast<uintptr_t>(number.data()), number.size());
    copy.WriteWithFormats(TXR_TAB, 1);
    copy.SetFormatFromToken(TXR_HIGHLIGHTER, isHighlighted, reinterpret_cast<uintptr_t>(&highlighter));
    copy.WriteWithFormats(TXR_TEXT, reinterpret_cast<uintptr_t>("euros"), 5);
    const std::vector<uint8_t> text = copy.FinishText();
    return std::string(text.begin(), text.end());
  };
  // Both records start with 100, and the reader changes both to 120. The master changes the first
  // to 110 directly. The second is missing from one edition and then returns with 110, so it also
  // passes through a merge with a deleted record.
  const STAVID changed = Write(master, {}, write("100")), returned = Write(master, changed, write("100"));
  PublishEdition();
  Rewrite(shadow, changed, write("120"));
  Rewrite(shadow, returned, write("120", true));
  Rewrite(master, changed, write("110"));
  Destroy(master, returned);
  PublishEdition();
  Reconcile();
  WriteWithId(returned, master, changed, write("110"));
  PublishEdition();
  Reconcile();
  ASSERT_EQ(result, 0) << error;
  // The number from the master may replace the reader's only if the reader hasn't changed the
  // words. Here 120 is the reader's change, and it would be lost if it were treated as an outdated
  // item number.
  for (const STAVID& id : {changed, returned})
    EXPECT_THAT(GetWords(*shadow->infobase, GetRecord(*shadow->infobase, id)), Contains(HasSubstr("120")));
}

// If a reader deletes all words of a paragraph, its format can remain.
TEST_F(ReconcileTest, ReaderTextCanConsistOfFormats) {
  const tagTAVCHARA bold{.size = sizeof bold, .mask = TAVCHAR_BOLD, .bold = 1};
  RecordTextRewriter formats;
  // The token is written directly because no text follows it. The assertion below makes sure that
  // the format was really stored, since an empty record would test a different case.
  formats.Write(TXR_CHARFORMAT, reinterpret_cast<uintptr_t>(&bold));
  const std::vector<uint8_t> text = formats.FinishText();
  ASSERT_FALSE(text.empty());
  const STAVID record = Write(master, {}, "old");
  PublishEdition();
  Rewrite(shadow, record, std::string(text.begin(), text.end()));
  Rewrite(master, record, "new");
  PublishEdition();
  Reconcile();
  ASSERT_EQ(result, 0) << error;
  // A text without words must still go through the merge like any other, and the new edition's
  // words must appear in the result.
  EXPECT_THAT(GetWords(*shadow->infobase, GetRecord(*shadow->infobase, record)), Contains(HasSubstr("new")));
}

// The publisher leaves out a chapter by mistake. The next edition contains it again.
TEST_F(ReconcileTest, MarkedTextIsNotMergedIfMasterContainsItAgain) {
  const auto write = [](bool isHighlighted) {
    const STAVID highlighter{99};
    RecordTextRewriter copy;
    copy.WriteWithFormats(TXR_TEXT, reinterpret_cast<uintptr_t>("some "), 5);
    copy.SetFormatFromToken(TXR_HIGHLIGHTER, isHighlighted, reinterpret_cast<uintptr_t>(&highlighter));
    copy.WriteWithFormats(TXR_TEXT, reinterpret_cast<uintptr_t>("text"), 4);
    const std::vector<uint8_t> text = copy.FinishText();
    return std::string(text.begin(), text.end());
  };
  const STAVID article = AddLevel(master, "Article");
  const STAVID heading = Write(master, {}, write(false), article),
               marked = Write(master, heading, write(false)), changed = Write(master, marked, "old");
  PublishEdition();
  Rewrite(shadow, heading, write(true), article);
  Rewrite(shadow, marked, write(true));
  Rewrite(shadow, changed, "mine");
  for (const STAVID& id : {heading, marked, changed}) Destroy(master, id);
  PublishEdition();
  Reconcile();
  ASSERT_EQ(result, 0) << error;
  // All three records were changed by the reader and deleted by the master, so each now contains
  // version fields. The next edition has to undo this for two of them.
  EXPECT_EQ(GetReconciledIds(shadow).size(), 3u);
  // The records return with their old IDs, which is how the shadow finds them again. Each one
  // names the record before it, so they must be created in this order.
  WriteWithId(heading, master, {}, write(false), article);
  WriteWithId(marked, master, heading, write(false));
  WriteWithId(changed, master, marked, "old");
  PublishEdition();
  Reconcile();
  ASSERT_EQ(result, 0) << error;
  for (const STAVID& id : {heading, marked}) {
    const std::vector<uint8_t> text = LoadText(*shadow->infobase, GetRecord(*shadow->infobase, id));
    EXPECT_EQ(std::string(text.begin(), text.end()), write(true));
  }
  EXPECT_EQ(GetRecord(*shadow->infobase, heading).level, article);
  // The original is empty and not "old", because the last edition that was reconciled didn't
  // contain this record. "mine" and "old" have different words, so this record is merged again.
  // The other two differ from the master's text only by a highlighter, lose their version fields,
  // and no longer count as reconciled.
  EXPECT_EQ(Describe(shadow, changed), "[Shadow: mine/][Original Master: !/][New Master: old]");
  EXPECT_THAT(GetReconciledIds(shadow), ElementsAre(changed));
  Commit(shadow);
  EXPECT_EQ(Confirm(shadow), "");
}

TEST_F(ReconcileTest, NewRecordsOfMasterDoNotReplaceOwnRecords) {
  const STAVID first = Write(master, {}, "first");
  PublishEdition();
  const STAVID own = Write(shadow, first, "my note");
  const STAVID masters = Write(master, first, "second");
  // The test depends on this collision. Both infobases have inserted a record after "first"
  // independently, and both records got the same position.
  ASSERT_EQ(GetPosition(shadow, own), GetPosition(master, masters));
  PublishEdition();
  // Until the shadow is reconciled, the reader's record hides the master's at this position. Using
  // the master's ID must fail. If it fell back to the position, it would delete or overwrite the
  // reader's note. After reconciling, all three records exist.
  Destroy(shadow, masters);
  ExpectFailure(result, 1, "The Record with id");
  Rewrite(shadow, masters, "not mine");
  ExpectFailure(result, 1, "The Record with id");
  EXPECT_THAT(GetTexts(shadow), ElementsAre("first", "my note"));
  Reconcile(0);
  ASSERT_EQ(result, 0) << error;
  EXPECT_EQ(GetTexts(shadow).size(), 3u);
}

// If a record of the master was deleted and restored in the shadow, the shadow may treat it like a record
// that was created there.
TEST_F(ReconcileTest, OwnRecordsStayAfterRecordThatWasDeletedAndRestored) {
  const STAVID first = Write(master, {}, "first"), second = Write(master, first, "second");
  Write(master, second, "third");
  PublishEdition();
  Write(shadow, second, "my note");
  Destroy(shadow, second);
  ASSERT_EQ(WriteWithId(second, shadow, {}, "second"), second) << error;
  PublishEdition();
  Reconcile(0);
  ASSERT_EQ(result, 0) << error;
  // The restored record must return to its place between "first" and "third", although it was
  // created without a preceding record. The note was written after "second" and must still follow
  // it.
  EXPECT_THAT(GetTexts(shadow), ElementsAre("first", "second", "my note", "third"));
}

// If a user undoes the deletion of several records after a save, the records are created one by one, and get
// new positions.
TEST_F(ReconcileTest, RestoredRecordsKeepTheirOrder) {
  const STAVID first = Write(master, {}, "first"), second = Write(master, first, "second"),
               third = Write(master, second, "third"), chapter = AddLevel(master, "Chapter");
  const STAVID heading = Write(master, third, "heading", chapter);
  PublishEdition();
  const STAVID note = Write(shadow, third, "my note");
  Rewrite(shadow, heading, "no heading");
  Commit(shadow);
  for (const STAVID& id : {second, third, note, heading}) Destroy(shadow, id);
  Commit(shadow);
  // The note is restored first and directly after "first". "second" and "third" are then inserted
  // before it, and the heading after it. This gives the order from before the deletion, but with
  // positions that no longer match the master's.
  ASSERT_EQ(WriteWithId(note, shadow, first, "my note"), note) << error;
  ASSERT_EQ(WriteWithId(second, shadow, first, "second"), second) << error;
  ASSERT_EQ(WriteWithId(third, shadow, second, "third"), third) << error;
  ASSERT_EQ(WriteWithId(heading, shadow, note, "no heading"), heading) << error;
  PublishEdition();
  Reconcile(0);
  ASSERT_EQ(result, 0) << error;
  EXPECT_THAT(GetTexts(shadow), ElementsAre("first", "second", "third", "my note", "no heading"));
  // The reader had turned the heading into a normal paragraph. The master still has a level for
  // it, which must not come back with the restored record.
  EXPECT_EQ(GetRecord(*shadow->infobase, heading).level, STAVID{});

  // If the reader creates a deleted record again at another position, it must stay there.
  for (const STAVID& id : {third, note}) Destroy(shadow, id);
  Commit(shadow);
  // This time the note is created before "second" on purpose, and it must not move back to its
  // former place. "third" isn't restored, so it must remain deleted.
  ASSERT_EQ(WriteWithId(note, shadow, first, "my note"), note) << error;
  PublishEdition();
  Reconcile(0);
  ASSERT_EQ(result, 0) << error;
  EXPECT_THAT(GetTexts(shadow), ElementsAre("first", "my note", "second", "no heading"));
}

// The notes must be indexed by the same word rule as the current edition. Words that were indexed by a
// different rule must be removed.
TEST_F(ReconcileTest, IndexesNotesByWordRuleOfMaster) {
  const STAVID first = Write(master, {}, "law");
  StoreWordRule(*master->infobase, WordRule::kOlder);
  PublishEdition();
  // In the Windows code page 1252, \x92 is a typographic apostrophe and \xAD a soft hyphen.
  // Together with the hyphen and the number in the last word, they are the places where the word
  // rules split the text differently.
  Write(shadow, first, "Lakeland\x92s co\xADoperate PDP-10");
  // Looks up each candidate in the index of the shadow together with its master. The candidates
  // are in alphabetical order, so the results are too. None of them occurs in the master's own
  // text, so each hit comes from the note.
  const auto findWords = [this] {
    CInfobase& infobase = *shadow->infobase;
    Words found;
    for (const char* word : {"co", "cooperate", "lakeland", "lakeland's", "operate", "pdp"}) {
      const std::vector<uint8_t> key = infobase.GetLanguageInfo().MakeSortKey(word);
      const storage::CSmartSet records = MergeSet(
          infobase.GetWorkingTransaction(),
          storage::CBTextTerm::KeyForTerm(infobase.GetTextField(), std::string(key.begin(), key.end())), {});
      if (!records.Empty()) found.emplace_back(word);
    }
    return found;
  };
  // The note itself doesn't change, only the rule. Going to newer rules and back tests both
  // directions. For example, "co" and "operate" must vanish when "cooperate" is indexed, and
  // return at the end. "pdp" is found only under `kWithParts`, so it has to be added and removed
  // twice.
  for (const WordRule rule : {WordRule::kOlder, WordRule::kWithParts, WordRule::kTypographic,
                              WordRule::kWithParts, WordRule::kOlder}) {
    StoreWordRule(*master->infobase, rule);
    PublishEdition();
    Reconcile(0);
    ASSERT_EQ(result, 0) << error;
    Commit(shadow);
    if (rule == WordRule::kOlder)
      EXPECT_THAT(findWords(), ElementsAre("co", "lakeland", "operate"));
    else if (rule == WordRule::kTypographic)
      EXPECT_THAT(findWords(), ElementsAre("cooperate", "lakeland", "lakeland's"));
    else
      EXPECT_THAT(findWords(), ElementsAre("cooperate", "lakeland", "lakeland's", "pdp"));
  }
}

TEST_F(ReconcileTest, OldShadowStoresFieldsOfMasterWithNextSave) {
  AddField(master, "Author");
  PublishEdition();
  // Makes the shadow look like one that was saved without a list of the master's fields. Saving it
  // must store the list again, and here it has one entry, "Author".
  storage::RegistryItemRemove(shadow->infobase->GetWorkingTransaction(), "_MastersMarks");
  ASSERT_FALSE(HasStoredMasterMarks(*shadow->infobase));
  Commit(shadow);
  EXPECT_EQ(GetStoredMasterMarks(*shadow->infobase).size(), 1u);
}

// The publisher returns to a copy of the previous edition, and corrects this copy.
TEST_F(ReconcileTest, DetectsCorrectionThatReplacesAnotherCorrection) {
  const STAVID id = Write(master, {}, "three months");
  Commit(master);
  const auto correct = [&](const char* text) {
    Srv_CloseInfobase(master);
    // The copy is made by the first call and kept by later ones. Every correction therefore starts
    // from the same file with "three months", and not from the previous correction.
    std::filesystem::copy_file("Law.tav", "Former.tav", std::filesystem::copy_options::skip_existing);
    std::filesystem::copy_file("Former.tav", "Law.tav", std::filesystem::copy_options::overwrite_existing);
    master = Open("Law.tav", 2);
    Rewrite(master, id, text);
    const uint32_t written = GetRecord(*master->infobase, id).version;
    // Waits until the clock shows another second, so that two corrections can't have the same
    // time. Both are made from the same file with the same steps, so their version numbers can be
    // equal.
    for (const time_t start = time(nullptr); time(nullptr) == start;) usleep(10000);
    Commit(master);
    EXPECT_EQ(GetRecord(*master->infobase, id).version, written) << "as if somebody else had saved";
  };
  correct("five months");
  PublishEdition();
  Rewrite(shadow, id, "five months, I think");
  Commit(shadow);
  // The shadow has to be closed while its master's file is replaced. It has been reconciled with
  // neither correction, but its note was written on top of the first.
  Srv_CloseInfobase(std::exchange(shadow, nullptr));
  correct("four months");
  OpenShadow();
  EXPECT_TRUE(shadow->infobase->IsReconcileNeeded());
  Reconcile(0, 0);
  EXPECT_THAT(GetIdsToReconcile(shadow), ElementsAre(id));
}

// Provides a master that can be replaced by a file with a lower version, as happens if a publisher
// corrects the current edition while the next one is already in preparation.
class OlderMaster : public ReconcileTest {
 protected:
  void SetUp() override {
    ReconcileTest::SetUp();
    id = Write(master, {}, "three months");
    Commit(master);
  }
  // Copies the master. If the master is then corrected several times, its version is higher than that of an
  // edition that was created from the copy.
  void CopyTo(const char* file) {
    Srv_CloseInfobase(std::exchange(master, nullptr));
    std::filesystem::copy_file("Law.tav", file);
    master = Open("Law.tav", 2);
  }
  // Saves after each text instead of once at the end, because each save is meant to raise the
  // version of the master.
  void Correct(const std::vector<std::string>& texts) {
    for (const std::string& text : texts) {
      Rewrite(master, id, text);
      Commit(master);
    }
  }
  // Both infobases are closed before the file is replaced. The file is moved and not copied, so
  // each copy can be released once.
  void Release(const char* file) {
    Commit(shadow);
    Srv_CloseInfobase(std::exchange(shadow, nullptr));
    Srv_CloseInfobase(std::exchange(master, nullptr));
    std::filesystem::rename(file, "Law.tav");
    OpenShadow();
  }

  STAVID id{};
};

TEST_F(OlderMaster, CanBeEditionThatWasStartedBeforeLastCorrection) {
  PublishEdition();
  Write(shadow, id, "mine");
  CopyTo("Next.tav");
  tagSRVTAV* next = Open("Next.tav", 2);
  Write(next, id, "new");
  Commit(next);
  Srv_CloseInfobase(next);
  // Three saves here against one in "Next.tav" give the current edition the higher version,
  // although the next edition has newer content.
  Correct({"3 months", "four months", "five months"});
  Commit(shadow);
  Reconcile(0, 0);
  ASSERT_EQ(result, 0) << error;

  ASSERT_NO_FATAL_FAILURE(Release("Next.tav"));
  EXPECT_TRUE(shadow->infobase->IsMasterOlderThanExpected());
  Reconcile(0, 0);
  ASSERT_EQ(result, 0) << error;
  EXPECT_FALSE(shadow->infobase->IsReconcileNeeded());
  // The three corrections are gone, because the next edition was copied before they were made. The
  // reader's note stays after the record that it was written for, and before the publisher's new
  // one.
  EXPECT_THAT(GetTexts(shadow), ElementsAre("three months", "mine", "new"));
  Commit(shadow);
  EXPECT_EQ(Confirm(shadow), "");
}

TEST_F(OlderMaster, ChangesLevelOfHeadingWithNote) {
  // Both levels are created before the copy, so that they have the same IDs in both files and the
  // test can compare with `part`.
  const STAVID article = AddLevel(master, "Article"), part = AddLevel(master, "Part", "Article");
  Rewrite(master, id, "Rent", article);
  PublishEdition();
  Rewrite(shadow, id, "Rent, mine", article);
  CopyTo("Next.tav");
  tagSRVTAV* next = Open("Next.tav", 2);
  Rewrite(next, id, "Rent", part);
  Commit(next);
  Srv_CloseInfobase(next);
  // Raises the version of the current edition without touching the heading. The heading's new
  // level exists only in the file with the lower version.
  const STAVID other = Write(master, id, "other");
  for (const char* text : {"1", "2", "3"}) {
    Rewrite(master, other, text);
    Commit(master);
  }
  Commit(shadow);
  Reconcile();
  ASSERT_EQ(result, 0) << error;

  ASSERT_NO_FATAL_FAILURE(Release("Next.tav"));
  EXPECT_TRUE(shadow->infobase->IsMasterOlderThanExpected());
  Reconcile();
  ASSERT_EQ(result, 0) << error;
  EXPECT_EQ(GetRecord(*shadow->infobase, id).level, part);
  EXPECT_EQ(Describe(shadow, id), "Rent, mine");
}

TEST_F(OlderMaster, CanBeOldCopyWhoseNotesAreMergedLater) {
  CopyTo("Old.tav");
  Correct({"3 months", "four months", "five months"});
  PublishEdition();
  CopyTo("Right.tav");
  ASSERT_NO_FATAL_FAILURE(Release("Old.tav"));
  // The note is written on top of the old text while the wrong file is in place, and the shadow
  // isn't reconciled with that file. When the right edition returns, the words under the note have
  // changed from "three months" to "five months", so the record must be marked.
  Rewrite(shadow, id, "three months, I think");
  Commit(shadow);
  EXPECT_TRUE(shadow->infobase->IsMasterOlderThanExpected());

  ASSERT_NO_FATAL_FAILURE(Release("Right.tav"));
  EXPECT_TRUE(shadow->infobase->IsReconcileNeeded());
  EXPECT_FALSE(shadow->infobase->IsMasterOlderThanExpected());
  Reconcile(0, 0);
  EXPECT_THAT(GetIdsToReconcile(shadow), ElementsAre(id));
}

// There are two copies of the notes. Each of them has been saved once since they were identical.
TEST_F(ReconcileTest, ReloadsNotesAfterAnotherCopyHasReplacedThem) {
  PublishEdition();
  Srv_CloseInfobase(shadow);
  std::filesystem::copy_file("Notes.tav", "Second.tav");
  const auto note = [&](const char* name) {
    // Gives the two copies different times. Both are saved once after they were identical, so
    // counting saves can't distinguish them.
    for (const time_t start = time(nullptr); time(nullptr) == start;) usleep(10000);
    shadow = Open(name);
    Write(shadow, {}, name);
    Commit(shadow);
  };
  note("Second.tav");
  Srv_CloseInfobase(shadow);
  note("Notes.tav");
  EXPECT_THAT(GetTexts(shadow), ElementsAre("Notes.tav"));
  // Replaces the file while `shadow` is still open, so the refresh must notice that the contents
  // it has loaded are no longer those of the file.
  std::filesystem::copy_file("Second.tav", "Notes.tav", std::filesystem::copy_options::overwrite_existing);
  EXPECT_EQ(Srv_RefreshInfobase(shadow, &version, error), 0) << error;
  EXPECT_THAT(GetTexts(shadow), ElementsAre("Second.tav"));
}

// The version must change when fields are renamed. Clients use it to find out whether the names that they
// have stored are outdated.
TEST_F(ReconcileTest, VersionChangesWithMaster) {
  AddField(master, "Author");
  PublishEdition();
  const auto refresh = [this] {
    EXPECT_EQ(Srv_RefreshInfobase(shadow, &version, error), 0) << error;
    return version;
  };
  const uint32_t before = refresh();
  // Refreshing without a change must return the same version. Otherwise, clients would reload
  // their names for nothing.
  EXPECT_EQ(refresh(), before);
  Rename(master, "Author", "Writer");
  Commit(master);
  EXPECT_NE(refresh(), before);
  EXPECT_THAT(GetNames(shadow, SRV_FIELD), ElementsAre("Writer"));
}

// The publisher has a working copy of the published book. The changes in this copy are older than the last
// correction of the book.
TEST_F(ReconcileTest, DetectsChangesInCopyOfMaster) {
  const STAVID title = Write(master, {}, "Law of Rent"), term = Write(master, title, "three months"),
               moved = Write(master, term, "Sheds are let by the year."),
               other = Write(master, moved, "Boats are let by the day."),
               same = Write(master, other, "Trees are not let.");
  PublishEdition();
  Rewrite(shadow, term, "three months, I think");
  Rewrite(shadow, same, "Trees are not let, alas.");
  Rewrite(shadow, moved, "");  // text windows do this first, so that the shadow keeps the master's text
  Destroy(shadow, moved);
  Rewrite(shadow, other, "Boats are let by the day. Sheds are let by the year.");
  Commit(shadow);

  std::filesystem::copy_file("Law.tav", "Copy.tav");
  tagSRVTAV* copy = Open("Copy.tav", 2);
  Rewrite(copy, term, "five months");
  Rewrite(copy, moved, "Sheds are let by the month.");
  Commit(copy);
  // Saves the master until its version has caught up with the copy's. The changes in the copy then
  // have versions that aren't higher than the one that the shadow is reconciled with below.
  do {
    Rewrite(master, title, "Law of Rents");
    Commit(master);
  } while (master->infobase->GetVersion() < copy->infobase->GetVersion());
  PublishEdition();
  Reconcile(0);
  ASSERT_EQ(result, 0) << error;
  // This edition has changed nothing but the title, which the reader hasn't touched.
  ASSERT_THAT(GetIdsToReconcile(shadow), IsEmpty());
  Commit(shadow);

  const auto mastersVersion = master->infobase->GetVersion();
  Srv_CloseInfobase(std::exchange(shadow, nullptr));
  Srv_CloseInfobase(master);
  // Now the copy overtakes the master, so it looks like an ordinary newer edition. Its changes to
  // `term` and `moved` are older than that, and looking only for records with a version above the
  // last reconciled one would miss them.
  do {
    Rewrite(copy, title, "Law of Rents");
    Commit(copy);
  } while (copy->infobase->GetVersion() <= mastersVersion);
  Srv_CloseInfobase(copy);
  std::filesystem::rename("Copy.tav", "Law.tav");
  OpenShadow();
  EXPECT_TRUE(shadow->infobase->IsReconcileNeeded());
  Reconcile();
  ASSERT_EQ(result, 0) << error;
  EXPECT_EQ(Describe(shadow, term),
            "[Shadow: three months, I think/][Original Master: !three months/][New Master: five months]");
  // `same` isn't listed although the reader has changed it, because its text is identical in the
  // copy. `other` is listed: the reader has moved the sentence from `moved` into it, and the copy
  // changes that sentence. `moved` itself was deleted by the reader, and appears again with the
  // new text.
  EXPECT_THAT(GetReconciledIds(shadow), ElementsAre(term, other));
  EXPECT_EQ(Describe(shadow, moved), "Sheds are let by the month.");
  Commit(shadow);
  EXPECT_EQ(Confirm(shadow), "");
}

TEST_F(ReconcileTest, RejectsInfobasesThatCannotBeReconciled) {
  const STAVID record = Write(master, {}, "old");
  PublishEdition();
  // The three calls fail at successive checks. A master has no master of its own, the shadow then
  // has an unsaved change, and after saving it, a second handle with a change of its own prevents
  // exclusive access.
  ExpectFailure(Srv_ReconcileShadow(master, 1, 7, nullptr, nullptr, &version, error), 1,
                "Unexpected reconciliation error.");
  Rewrite(shadow, record, "mine");
  Reconcile();
  ExpectFailure(result, 1, "The infobase must be saved before calling this function.");
  Commit(shadow);
  tagSRVTAV* other = Open("Notes.tav", 2);
  Rewrite(other, record, "another's");
  ASSERT_EQ(result, 0) << error;
  Reconcile();
  ExpectFailure(result, 1, "You must have exclusive access to the shadow infobase");
}

TEST_F(ReconcileTest, ReplacesRegistrationOfFailingModule) {
  constexpr char kModules[] = "Software\\Brixa\\4\\Server\\ReconcileModules";
  common::WriteOption(common::kBothRoots, kModules, "ENU", "missing.dll");
  const STAVID record = Write(master, {}, "old");
  PublishEdition();
  Rewrite(shadow, record, "mine");
  Rewrite(master, record, "new");
  PublishEdition();
  // The registered module can't be loaded, but merging must still work. The options 4 request just
  // the reader's version, which is enough to show that a merge took place.
  Reconcile(1, 4);
  ASSERT_EQ(result, 0) << error;
  EXPECT_EQ(Describe(shadow, record), "[Shadow: mine]");
  // The failing entry must have been replaced by the file of the infobase's own language module. A
  // missing entry is read as an empty string, so it can't be mistaken for a replaced one unless
  // that file name is empty too.
  EXPECT_EQ(common::ReadOption(common::kBothRoots, kModules, "ENU").value_or(""),
            shadow->infobase->GetLanguageInfo().GetFile());
}

}  // namespace
}  // namespace engine
