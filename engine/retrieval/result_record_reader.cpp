// Returns the data that a page description requests for a record.
#include "common/exception.h"
#include "engine/model/headings.h"
#include "engine/model/record_text_loading.h"
#include "engine/model/records.h"
#include "engine/retrieval/binder.h"
#include "engine/retrieval/record_and_heading_sets.h"
#include "engine/retrieval/search_hit_highlighting.h"
#include "engine/retrieval/search_result_record_sets.h"
#include "language/enu/strings.h"

namespace retrieval {

using common::CException;
using storage::CTumbler;

namespace {

constexpr size_t kMaxData = 32767;  // maximum size of the data in one token

// Derives from the C structure so that its address can be passed as a writer. Write casts back to
// Collector, so it must only be called with the writer it belongs to.
struct Collector : tagTAVWRITE {
  std::vector<uint8_t> bytes;

  Collector() : tagTAVWRITE{Write} {}
  static int Write(tagTAVWRITE* writer, const void* bytes, uint32_t count) {
    auto& to = static_cast<Collector*>(writer)->bytes;
    to.insert(to.end(), static_cast<const uint8_t*>(bytes), static_cast<const uint8_t*>(bytes) + count);
    return 1;
  }
};

std::string GetFullHeading(engine::CInfobase& infobase, const CTumbler& position) {
  std::string path;
  infobase.Get<engine::Headings>().VisitParents(position,
                                                [&](const storage::CBHeading&, const std::string& text) {
                                                  if (!path.empty()) path += " \\ ";
                                                  path += text;
                                                  return 1;
                                                });
  return path.substr(0, kMaxData);
}

// Writes the requested data of one record. Its text and its hits are determined only once, when they are
// needed for the first time.
class RecordReader {
 public:
  RecordReader(const CPage& page, storage::CBRecord record, uint32_t index)
      : page_(page),
        binder_(page.GetBinder()),
        infobase_(binder_.searchedInfobase),
        record_(std::move(record)),
        index_(index),
        out_(&collected_, nullptr, common::SifMode::kFull) {}

  // Writes id, version and level first, then the items of each clause whose set contains the
  // record, in the order of the clauses. A record in two clauses gets the items of both. The
  // collected bytes are moved out at the end, so a reader can be used only once.
  std::vector<uint8_t> Read() {
    out_.WriteTxr(TXR_RECORD_ID, Address(record_.id));
    out_.WriteTxr(TXR_VALUE_A, engine::GetRecordVersion(binder_.infobase, record_));
    out_.WriteTxr(TXR_LEVEL_ID, Address(record_.level));
    const SetPtr visible = infobase_.GetSecuritySet();
    // Without a security set every record is visible. This must be known before the first item is
    // written, as Write depends on it.
    isVisible_ = !visible || visible->Contains(record_.position);
    const std::vector<IncludeClause>& clauses = page_.GetDescription().includes;
    for (size_t i = 0; i < clauses.size(); ++i) {
      // The sets are parallel to the clauses, with the same index. An order of 0 means that the
      // exact position was found.
      if (page_.GetSets().includes[i]->FindExactTumbler(record_.position).order != 0) continue;
      isHighlighted_ = clauses[i].isHighlighted;
      // The search for hits is skipped as long as no clause needs it. Until then isHit_ is false,
      // and headings are written without marks.
      if (!isHitKnown_ && (isHighlighted_ || clauses[i].DeliversDatum(PageDatum::kKeyWords))) FindHit();
      for (const DataItem& item : clauses[i].items) Write(item);
    }
    // Must precede the move, so that anything the writer still puts out arrives in the bytes.
    out_.Finish();
    return std::move(collected_.bytes);
  }

 private:
  template <class T>
  static uintptr_t Address(const T& value) {
    // WriteTxr takes an integer, so larger values are passed by address. The value must stay alive
    // during the call, which holds for the members of record_.
    return reinterpret_cast<uintptr_t>(&value);
  }

  void Write(const DataItem& item) {
    switch (item.datum) {
      case PageDatum::kWeight:
        return out_.WriteTxr(TXR_VALUE_C, page_.GetDescription().hasRelevance
                                              ? page_.GetVisibleRecords().GetWeight(index_)
                                              : 0);
      case PageDatum::kHitCount:
        return out_.WriteTxr(TXR_VALUE_B, CountHits());
      case PageDatum::kBranch:
        return out_.WriteTxr(TXR_SHORT_A, GetBranch());
      case PageDatum::kTag:
        // For the tag and the two reconcile items, the presence of the token is the whole
        // information; nothing is written otherwise.
        if (page_.GetTaggedRecords().Contains(record_.position)) out_.WriteTxr(TXR_FLAG_B);
        return;
      case PageDatum::kReconcileNeeded:
        if (Holds(binder_.GetRecordsToReconcile())) out_.WriteTxr(TXR_MARK_C);
        return;
      case PageDatum::kReconciled:
        if (Holds(binder_.GetReconciledRecords())) out_.WriteTxr(TXR_FLAG_C);
        return;
      case PageDatum::kFullHeading: {
        // The token refers to the characters of path, so the string must exist until WriteTxr has
        // returned.
        const std::string path = GetFullHeading(binder_.infobase, record_.position);
        out_.WriteTxr(TXR_DATA_BLOCK, reinterpret_cast<uintptr_t>(path.data()), path.size());
        return EndPiece();
      }
      case PageDatum::kHeading:
        return WriteHeading();
      case PageDatum::kFullText:
        if (!isVisible_) return;
        if (isHit_ && isHighlighted_) return CopyTextWithHits(GetText(), GetHits(), out_);
        return out_.WriteBlock(GetText());
      case PageDatum::kField:
        // A hidden record still gets the end mark of its field, whereas its full text yields no
        // output at all.
        if (!isVisible_) return EndPiece();
        // An empty hit map copies the field without marks. GetHits also returns one if the record
        // is not a hit.
        return CopyFieldWithHits(GetText(), item.field, isHighlighted_ ? GetHits() : CHitMap(), out_);
      case PageDatum::kKeyWords:
        return WriteKeyWords(item.contextWords);
      case PageDatum::kTocTag:
        return WriteTocTag();
    }
  }

  void EndPiece() { out_.WriteTxr(TXR_MARK_A); }
  // The set pointer is dereferenced unchecked and must not be null.
  bool Holds(const AnySetPtr& set) const { return set->FindExactTumbler(record_.position).order == 0; }

  // A record without a level counts as 1 if it is a hit and as 0 otherwise. For a record with a
  // level, the hits in its branch are counted.
  uint32_t CountHits() {
    if (IsNone(record_.level)) return Holds(binder_.GetHits().records);
    // Use all hits of the query, because the hits of a sorted page can be limited to a maximum number.
    const storage::CBasicSet& hits = *binder_.GetHits().partitions;
    return hits.GetCount() ? CountBranchHits(infobase_, record_.position, hits) : 0;
  }

  // The first clause that includes one of the two table of contents kinds supplies the headings;
  // the pointer stays null if there is no such clause.
  uint32_t GetBranch() {
    const std::vector<IncludeClause>& clauses = page_.GetDescription().includes;
    const storage::Set* headings = nullptr;
    for (size_t i = 0; i < clauses.size() && !headings; ++i)
      if (clauses[i].IncludesRecordKinds(kToc | kHitToc))
        headings = &page_.GetSets().includes[i]->GetOrderedSet();
    return static_cast<uint32_t>(BranchInfo(infobase_, page_.GetVisibleRecords(), index_, headings));
  }

  // Only a visible hit gets its heading with marks. Otherwise the plain heading is written between
  // two heading characters and closed with an end mark.
  void WriteHeading() {
    if (isHit_ && isVisible_) return CopyHeadingWithHits(GetText(), GetHits(), out_);
    const std::string heading = engine::SelectHeading(GetText());
    out_.WriteChar(common::kSifHeading);
    out_.WriteBlock({reinterpret_cast<const uint8_t*>(heading.data()), heading.size()});
    out_.WriteChar(common::kSifHeading);
    EndPiece();
  }

  void WriteKeyWords(uint32_t width) {
    // Read has called FindHit before this item, because the clause delivers key words. The
    // visibility is tested first, so the hits of a hidden record are not determined.
    if (!isVisible_ || GetHits().GetHits().empty()) return EndPiece();
    CopyKeyWordsWithHits(GetText(), FindKeyWordsInContext(infobase_, GetText(), GetHits(), width), GetHits(),
                         out_);
  }

  // Writes 1 if the whole branch of the heading is selected and 0 if only a part of it is. Without
  // any selection in the branch, or for a record without a level, there is no token.
  void WriteTocTag() {
    using storage::RANGECONTAINED;
    if (binder_.GetSelectedBranches().GetCount() == 0 || IsNone(record_.level)) return;
    const RANGECONTAINED selected =
        binder_.GetSelectedBranches().RangeIn(record_.position, infobase_.GetBranchEnd(record_.position));
    if (selected != RANGECONTAINED::None) out_.WriteTxr(TXR_SHORT_B, selected == RANGECONTAINED::Whole);
  }

  common::Bytes GetText() {
    if (!text_) text_ = LoadText(binder_.infobase, record_);
    return *text_;
  }

  // Determines whether the record is a hit, and at which positions.
  void FindHit() {
    isHitKnown_ = true;
    isHit_ = Holds(binder_.GetHits().records);
    if (isHit_) offsets_ = binder_.FindHitPositions(record_.position);
  }
  // FindHit must have run before the first call: isHit_ is false until then, and the resulting
  // empty map would be kept for all later items.
  const CHitMap& GetHits() {
    // The optional tells hits that are not yet determined from an empty map, so a record without
    // hits is not examined again.
    if (!hits_) {
      CQueryTree* tree = binder_.GetTree();
      hits_ = isHit_ && tree ? FindHits(infobase_, GetText(), tree->GetHitTermList(infobase_), offsets_)
                             : CHitMap();
    }
    return *hits_;
  }

  const CPage& page_;
  CBinder& binder_;
  // Supplies the security set, branches and hit terms, while version, text and parent headings are
  // read from binder_.infobase.
  InfobaseQueryBackend& infobase_;
  const storage::CBRecord record_;
  const uint32_t index_;
  // Must be declared before out_, which receives its address and has to be destroyed first.
  Collector collected_;
  common::CWriteSIF out_;

  bool isVisible_ = false;
  bool isHighlighted_ = false;  // as specified by the clause that is being written
  bool isHitKnown_ = false, isHit_ = false;
  std::vector<uint32_t> offsets_;  // result of FindHitPositions
  std::optional<std::vector<uint8_t>> text_;
  std::optional<CHitMap> hits_;
};

}  // namespace

// The index counts the records in the view of the page. An index that the view cannot resolve
// throws TAV_END_OF_DATA before any record is loaded.
CPage::Record CPage::ReadRecord(uint32_t index) const {
  CTumbler position;
  if (!sets_.view->ReadAt(index, position)) CException::Throw(TAV_END_OF_DATA, msg::kEndOfData);
  storage::CBRecord record = engine::GetRecord(binder_.infobase, position);
  binder_.infobase.LogRecord(4, record.id, description_.text);
  // Copied because the record itself is moved into the reader below.
  const STAVID id = record.id;
  return {id, RecordReader(*this, std::move(record), index).Read()};
}

}  // namespace retrieval
