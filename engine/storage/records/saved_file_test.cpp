// Tests records and trees in real files that are changed in nested subtransactions, saved and opened again.
#include <gtest/gtest.h>

#include <map>
#include <random>

#include "engine/storage/infobase_file/page_file_transaction.h"
#include "engine/storage/infobase_file/test_values.h"
#include "engine/storage/records/btree_checker.h"
#include "engine/storage/records/free_space_lists.h"
#include "platform/test_folder.h"

namespace storage {
namespace {

using Content = std::vector<uint8_t>;

// One entry of the test tree. The key is `number`; `text` is the handle of a record stored outside
// the tree.
struct Note {
  uint32_t number = 0;
  VHANDLE text;
};
constexpr Element kNotes[] = {Elements<Note>::Key<&Note::number>, Elements<Note>::Stream<&Note::text, 0>};
constexpr YELLOW_NAME kRoot = 1;

class SavedFile : public platform::TestFolder {
 protected:
  SavedFile() { TestValues::Install(); }
  // Takes the factory away again, so that it does not outlast the test.
  ~SavedFile() override { SetTransactionCallbacksFactory(nullptr); }

  // A tree in which each entry refers to a record.
  struct Notes {
    explicit Notes(CTransaction& transaction)
        : tree(transaction, kRoot, kNotes), texts(transaction, VSTREAM_PARTITION::kRecordText) {}

    static Content Store(const Note& note) {
      common::ByteWriter out;
      Compress(kNotes, EntryStatus::Live, &note, Fields::All, out);
      return out.TakeBytes();
    }
    // For a number that the tree lacks, the returned note keeps its null handle. ExpectContent
    // recognizes a missing entry by that.
    Note Find(uint32_t number) {
      Note note{.number = number};
      Content entry;
      if (tree.LogicalRetrieve(Store(note), entry) != EntryStatus::NotFound) Decompress(kNotes, entry, &note);
      return note;
    }
    void Put(uint32_t number, const Content& text) {
      // The old handle must be read before the update, because the entry that holds it is
      // overwritten and the old text could then no longer be freed.
      VHANDLE old = Find(number).text;
      tree.Update(Store({number, texts.Alloc(text)}));
      texts.Free(old);
    }
    void Delete(uint32_t number) {
      // The entry is the only place that holds the handle, so the text is freed before the entry
      // goes.
      texts.Free(Find(number).text);
      tree.Delete(Store({number, {}}));
    }

    CBPlusTree tree;
    CVRTLSession texts;
  };
  using State = std::map<uint32_t, Content>;

  // Looks up each number of `state`; the equal counts then show that the tree has no others. All
  // texts must be shown to the checker before CheckRecordStore, which reports blocks that no
  // record names, such as a replaced text that was not freed.
  static void ExpectContent(CTransaction& transaction, const State& state) {
    Notes notes(transaction);
    BtreeChecker checker(transaction);
    checker.CheckTree(notes.tree);
    for (const auto& [number, text] : state) {
      VHANDLE record = notes.Find(number).text;
      ASSERT_FALSE(record.IsNull());
      ASSERT_EQ(notes.texts.Read(record), text);
      checker.CheckRecord(VSTREAM_PARTITION::kRecordText, record);
    }
    checker.CheckRecordStore();
    EXPECT_EQ(checker.Problems(), std::vector<std::string>());
    EXPECT_EQ(notes.tree.Count(), state.size());
  }

  // Makes the same random changes in the pages and in `state`, which serves as the model. Two of
  // three steps on average store a text. With only 400 numbers, many steps hit an existing entry
  // and replace or delete it.
  static void Change(CTransaction& transaction, State& state, std::mt19937& random) {
    Notes notes(transaction);
    for (int i = 0; i < 60; ++i) {
      uint32_t number = random() % 400;
      if (random() % 3) {
        // About one text in eight can have up to 8999 bytes, the others have at most 499. Length 0
        // occurs too.
        Content text(random() % (random() % 8 ? 500 : 9000), static_cast<uint8_t>(random()));
        notes.Put(number, text);
        state[number] = text;
      } else if (state.erase(number)) {
        notes.Delete(number);
      }
    }
  }
};

TEST_F(SavedFile, ContainsResultOfCommitsAndRollbacks) {
  for (uint32_t seed = 1; seed <= 5; ++seed) {
    SCOPED_TRACE(seed);
    std::mt19937 random(seed);
    const std::string name = std::to_string(seed) + ".nfo";
    State saved;
    {
      CPageFileView& view = CPageFileView::Create(name, kInfobaseFile, "Laws", "ENU");
      CPageFileTransaction first(view, nullptr, {"Maker", kOpenForCreating, false, true});
      first.StartSubtransaction();
      for (int i = 0; i < 8; ++i) Change(first, saved, random);
      ExpectContent(first, saved);
      first.Commit();
    }
    for (int round = 0; round < 12 && !HasFailure(); ++round) {
      CPageFileView& view = CPageFileView::Connect(name, kInfobaseFile, kOpenForEditing);
      CPageFileTransaction transaction(view, nullptr, {"User", kOpenForEditing, false, true});
      ExpectContent(transaction, saved);
      // The number at byte 8 tells the checker whether each partition has one list or 16, so the
      // first commit must have set it.
      PageHandle lists = transaction.GetPage(transaction.GetAddress(kFreeListsName), Intent::kRead);
      EXPECT_EQ(lists.Bytes()[8], 1) << "creating is done with";
      lists.Release();
      transaction.StartSubtransaction();
      State outer = saved;
      Change(transaction, outer, random);
      transaction.StartSubtransaction();
      State inner = outer;
      Change(transaction, inner, random);
      if (random() % 2) {
        transaction.Commit();
        outer = inner;
      } else {
        // `outer` was not touched by the inner changes, so it is already what the pages must
        // contain after this rollback.
        transaction.Rollback();
      }
      ExpectContent(transaction, outer);
      Change(transaction, outer, random);
      if (random() % 3) {
        transaction.Commit();
        saved = outer;
      } else {
        // This also undoes an inner subtransaction that was committed. `saved` stays as it was,
        // and the next round compares the reopened file with it.
        transaction.Rollback();
      }
    }
  }
}

}  // namespace
}  // namespace storage
