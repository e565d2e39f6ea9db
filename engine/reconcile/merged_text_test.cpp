/*
 * Checks the hashes by which a merge recognizes versions that the reader has left alone. `Hash`
 * runs a test's callback once inside each of the master's two fields, so the same tokens are
 * hashed as the original and as the new version. `MergedText` finds these fields by name, which is
 * why `SetUp` must add them to the infobase first. One test compares with fixed numbers, the other
 * compares tables with each other.
 */
#include "engine/reconcile/merged_text.h"

#include "engine/model/fields_and_bookmarks.h"
#include "engine/model/test_records.h"
#include "engine/reconcile/record_text_rewriter.h"
#include "language/record_merging/record_text_merging_interface.h"

namespace engine {
namespace {

uintptr_t At(const auto& thing) {
  return reinterpret_cast<uintptr_t>(&thing);
}

class MergedTextTest : public RecordsTest {
 protected:
  void SetUp() override {
    RecordsTest::SetUp();
    const auto options = CreateOptions(TAVCREATE_HEADINGS, 2);
    tav = Create("Notes.tav", &options);
    const Format format;
    for (const char* name : {SRVREC_ORIGINAL_MASTER_FIELD, SRVREC_NEW_MASTER_FIELD}) {
      ASSERT_EQ(Srv_AddField(tav, name, 1, 5, &format.character, 0, nullptr, &fields.emplace_back(), &version,
                             error),
                0)
          << error;
    }
  }
  // Returns the hashes of a merged text. `write` writes the text for each of the master's two versions.
  VersionHashes Hash(const std::function<void(RecordTextRewriter&)>& write) {
    RecordTextRewriter copy;
    for (const STAVID& field : fields) {
      copy.SetFormatFromToken(TXR_FIELD, 1, At(field));
      write(copy);
      copy.SetFormatFromToken(TXR_FIELD, 0, At(field));
      // The characters of a paragraph decide its version, so an end outside the field changes
      // nothing. Behind a table, this end is a paragraph of its own, which enters neither hash.
      copy.WriteWithFormats(TXR_END_PARA);
    }
    return MergedText(*tav->infobase, copy.FinishText()).GetVersionHashes();
  }
  static void WriteText(RecordTextRewriter& copy, std::string_view text) {
    copy.WriteWithFormats(TXR_TEXT, At(*text.data()), text.size());
  }

  tagSRVTAV* tav = nullptr;
  std::vector<STAVID> fields;
};

// Existing shadows contain these hashes, so they must never change.
TEST_F(MergedTextTest, HashesOfTextWithoutTablesNeverChange) {
  const auto write = [](RecordTextRewriter& copy) {
    const STAVID id{5};
    const tagTAVPARA rightAligned{.size = sizeof rightAligned, .mask = TAVPARA_ALIGNMENT, .alignment = 2};
    const tagTAVCHARA bold{.size = sizeof bold, .mask = TAVCHAR_BOLD, .bold = 1};
    const tagTAVLINKA link{sizeof link, "Jump", 1, "x"}, note{sizeof note, "Popup", 0, nullptr, 4, "note"};
    copy.Write(TXR_PARA_STYLE, At(id));
    copy.Write(TXR_NOTE, At(note));
    WriteText(copy, "The toll");
    copy.SetFormatFromToken(TXR_CHARFORMAT, At(bold), 0);
    copy.SetFormatFromToken(TXR_HIGHLIGHTER, 1, At(id));
    copy.WriteWithFormats(TXR_TAB, 2);
    WriteText(copy, "is 1");
    copy.SetFormatFromToken(TXR_HIGHLIGHTER, 0, At(id));
    copy.Write(TXR_BOOKMARK, At(id));
    copy.WriteWithFormats(TXR_END_PARA);
    copy.SetFormatFromToken(TXR_LINK, At(link), 0);
    copy.SetFormatFromToken(TXR_CHAR_STYLE, At(id), 0);
    WriteText(copy, "penny.");
    // Stands behind the text, as it can in an import. `HashPart` collects such formats apart from
    // the characters, so this gives the same hash as at the start.
    copy.Write(TXR_PARAFORMAT, At(rightAligned));
  };
  // The tokens are the same in both versions. The numbers differ because `HashPart` leaves out
  // highlighters in the original. If a number changed, `GetReaderText` would take untouched
  // versions for the reader's own text.
  EXPECT_EQ(Hash(write), (VersionHashes{15182026498304593546u, 476602640922323629u}));
}

TEST_F(MergedTextTest, TablesAreEqualHoweverTheyAreStored) {
  const tagTAVTABLE columns{.size = sizeof columns, .mask = TAVTABLE_COLUMNS, .columnCount = 2};
  const tagTAVCELL high{.size = sizeof high, .mask = TAVCELL_HEIGHT, .height = 500}, plain{sizeof plain};
  // `HashPart` keeps only the lowest two bits of TXR_CELL, so kHeader | kTwoColumns counts as 1,
  // like kHeader alone.
  constexpr uint32_t kHeader = 1, kTwoColumns = 1 << 24;
  const VersionHashes imported = Hash([&](RecordTextRewriter& copy) {
    copy.Write(TXR_BEGIN_TABLE);
    copy.Write(TXR_CELLFORMAT, At(high));
    copy.Write(TXR_CELL, kHeader);
    WriteText(copy, "Cart");
    copy.Write(TXR_ROWBRK);
    copy.Write(TXR_CELLFORMAT, At(plain));
    WriteText(copy, "small");
    copy.Write(TXR_COLBRK);
    WriteText(copy, "half");
    copy.Write(TXR_TABLEFORMAT, At(columns));
    copy.Write(TXR_END_TABLE);
  });
  // `highCell` is the cell that gets the height: 0 is "Cart", 1 is "small" and 2 is "half". The
  // inner lambda copies it, because it runs after the outer one has returned.
  const auto writeInWindow = [&](int highCell) {
    return [&, highCell](RecordTextRewriter& copy) {
      copy.Write(TXR_BEGIN_TABLE);
      copy.Write(TXR_TABLEFORMAT, At(columns));
      copy.Write(TXR_CELL, kHeader | kTwoColumns);
      if (highCell == 0) copy.Write(TXR_CELLFORMAT, At(high));
      WriteText(copy, "Cart");
      copy.Write(TXR_ROWBRK);
      if (highCell == 1) copy.Write(TXR_CELLFORMAT, At(high));
      WriteText(copy, "small");
      copy.Write(TXR_COLBRK);
      if (highCell == 2) copy.Write(TXR_CELLFORMAT, At(high));
      WriteText(copy, "half");
      copy.Write(TXR_END_TABLE);
    };
  };
  EXPECT_EQ(Hash(writeInWindow(0)), imported);
  // Texts and formats are the same here, and only the cell differs. It shows in the hash because
  // `HashPart` writes the breaks of rows and columns among the formats, too.
  EXPECT_NE(Hash(writeInWindow(1)), Hash(writeInWindow(2)));
}

}  // namespace
}  // namespace engine
