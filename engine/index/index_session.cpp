#include "engine/index/index_session.h"

#include <algorithm>
#include <utility>

#include "engine/storage/record_sets/set_encoding.h"
#include "engine/storage/record_sets/term_hits.h"

namespace engine {

using common::Bytes;
using storage::CTumbler;

// ---- Merging the entries for the same term from all runs.

class CIndexSession::TermEncoder {
 public:
  explicit TermEncoder(const RecordNumberToPositionMap& positions) : positions_(positions) {}

  void Begin(const std::string& key) {
    key_ = key;
    records_ = 0;
    hasSet_ = false;
    set_.clear();
    frequencies_.clear();
    offsets_.clear();
    members_ = {};
    groupCount_ = 0;
  }

  void Add(TermRunReader& part) {
    const uint32_t before = records_;
    records_ += part.GetRecordCount();
    if (!part.HasRecordSet()) return;
    hasSet_ = true;
    if (!part.GetRecordCount()) return;
    const TermHits hits = part.ReadHits();
    members_.Append(positions_.GetPosition(hits.first), 1 + hits.leading, &set_);
    if (!hits.set.empty()) {
      members_.Finish(&set_);
      set_.insert(set_.end(), hits.set.begin(), hits.set.end());
      members_ = storage::SetEncoder(positions_.GetPosition(hits.last), hits.trailing);
    }
    AddFrequencies(hits);

    const Bytes offsets = hits.offsets;
    if (offsets.empty() && offsets_.empty()) return;
    // If the positions of the term are known in only some of the records, the other records get the single
    // position 0.
    if (offsets_.empty()) offsets_.assign(before, kNoPosition);
    offsets_.insert(offsets_.end(), offsets.begin(), offsets.end());
    if (offsets.empty()) offsets_.insert(offsets_.end(), part.GetRecordCount(), kNoPosition);
  }

  IndexedTerm Finish() {
    members_.Finish(&set_);
    const Bytes value(reinterpret_cast<const uint8_t*>(key_.data()) + kTermValueOffset,
                      key_.size() - kTermValueOffset);
    return {GetTermKind(key_), GetTermField(key_), value, records_, hasSet_, set_, frequencies_, offsets_};
  }

 private:
  // The frequencies in each run are encoded independently of those in earlier runs, so they can be appended
  // without decoding them.
  void AddFrequencies(const TermHits& hits) {
    if (groupCount_ % 2 == 0) {
      frequencies_.insert(frequencies_.end(), hits.frequencies.begin(), hits.frequencies.end());
    } else {
      storage::AppendToHalfByte(frequencies_, hits.frequencies);
    }
    groupCount_ += hits.groups;
    frequencies_.resize((groupCount_ + 1) / 2);
  }

  static constexpr uint8_t kNoPosition = 1;  // encoded form of the single position 0

  const RecordNumberToPositionMap& positions_;
  std::string key_;
  uint32_t records_ = 0;
  bool hasSet_ = false;
  std::vector<uint8_t> set_, frequencies_, offsets_;
  storage::SetEncoder members_;
  size_t groupCount_ = 0;  // number of 4-bit groups in `frequencies_`
};

// ---- The session.

uint32_t CIndexSession::AddRecord(const CTumbler& position) {
  return positions_.Add(position);
}

void CIndexSession::AddTermRun(std::vector<uint8_t> encodedTerms) {
  if (encodedTerms.empty()) return;
  size_ += encodedTerms.size();
  if (size_ <= memoryLimit_) {
    runs_.emplace_back(std::move(encodedTerms));
    return;
  }
  if (!file_) file_ = std::make_shared<CIndexFile>();
  runs_.emplace_back(file_, file_->Append(encodedTerms), encodedTerms.size());
}

void CIndexSession::Merge(const std::function<void(const IndexedTerm&)>& visitTerm) {
  // A heap with the lowest key at the top. If several runs contain this key, the first of these runs is at
  // the top.
  std::vector<TermRunReader> runs = std::move(runs_);
  std::vector<uint32_t> heap;
  const auto isGreater = [&runs](uint32_t a, uint32_t b) {
    const int order = runs[a].GetKey().compare(runs[b].GetKey());
    return order ? order > 0 : a > b;
  };
  for (uint32_t i = 0; i < runs.size(); ++i)
    if (runs[i].Next()) heap.push_back(i);
  std::make_heap(heap.begin(), heap.end(), isGreater);

  TermEncoder term(positions_);
  std::string key;
  while (!heap.empty()) {
    key = runs[heap.front()].GetKey();
    term.Begin(key);
    while (!heap.empty() && runs[heap.front()].GetKey() == key) {
      std::pop_heap(heap.begin(), heap.end(), isGreater);
      TermRunReader& run = runs[heap.back()];
      term.Add(run);
      merged_ += run.GetSize();
      if (run.Next()) {
        std::push_heap(heap.begin(), heap.end(), isGreater);
      } else {
        run = TermRunReader({});
        heap.pop_back();
      }
    }
    visitTerm(term.Finish());
  }
  *this = CIndexSession(memoryLimit_);
}

}  // namespace engine
