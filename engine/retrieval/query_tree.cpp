/*
 * Evaluates a parsed query and keeps its results for the next evaluation or the next tree. SetRoot
 * simplifies the nodes once; DoQuery then hands the root an Evaluation and a Scope, and the nodes
 * find the records. The sets they keep belong to the infobase revision in `revision_`, so DoQuery
 * frees them when that differs, and TransferSets takes over the revision together with the sets.
 * `path_` and `hitTerms_` belong to a single evaluation, and DoQuery clears both at its start.
 */
#include "engine/retrieval/query_tree.h"

#include "common/exception.h"
#include "engine/retrieval/joined_word_node.h"
#include "engine/retrieval/ranking_query_operators.h"
#include "engine/retrieval/record_and_heading_sets.h"
#include "engine/retrieval/text_parsing_query_backend.h"
#include "engine/storage/infobase_file/page_cache.h"
#include "language/enu/strings.h"

namespace retrieval {
namespace {

SetPtr FindDeletedRecords(QueryBackend& infobase) {
  SetPtr deletedRecords = infobase.GetDeletedRecords();
  return deletedRecords && !deletedRecords->Empty() ? deletedRecords : nullptr;
}

bool MapNode(const engine::LanguageInfo& language, const CQueryTreeNode& node,
             const CQueryTree::MapProc& proc) {
  enum : uint32_t { kWithoutHits = 1, kWithHits = 2, kNotCounted = 4, kFirst = 8 };
  // 7 is the sum of the first three flags, so by default no child is left out because of its hit
  // count.
  uint32_t maxChildren = static_cast<uint32_t>(node.children.size()), options = 7;
  if (!node.label.empty() && language.NL_GetMapOptions)
    language.NL_GetMapOptions(node.label.c_str(), maxChildren, &maxChildren, &options);
  if (dynamic_cast<const JoinedWordNode*>(&node)) maxChildren = 0;  // shown like any other word

  uint32_t visited = 0;
  for (size_t i = 0; i < std::min<size_t>(node.children.size(), maxChildren); ++i) {
    const CQueryTreeNode& child = *node.children[i];
    const uint32_t hits = child.GetHitCount();
    const uint32_t kind = hits == 0                             ? kWithoutHits
                          : hits == CQueryTreeNode::kNotCounted ? kNotCounted
                                                                : kWithHits;
    // The first child also matches through kFirst. With options 10 (kFirst | kWithHits), a child
    // without hits is visited at index 0, since (8 | 1) & 10 is 8, but skipped later, since 1 & 10
    // is 0.
    if (!(options & (i == 0 ? kFirst | kind : kind))) continue;
    ++visited;
    if (!MapNode(language, child, proc)) return false;
  }
  return proc(visited ? 2 : 1, visited, node.GetString(), node.GetHitCount());
}

}  // namespace

void CQueryTree::SetPartitionId(const STAVID& level, Partition kind) {
  partitionKind_ = kind;
  if (partition_ == level) return;
  partition_ = level;
  partitions_ = nullptr;
}

void CQueryTree::SetRoot(std::unique_ptr<CQueryTreeNode> root) {
  using Simplified = CQueryTreeNode::Simplification;
  root_ = std::move(root);
  // A child that replaces the root may itself be reducible, so the simplification repeats until a
  // root is kept or nothing is left.
  while (root_) {
    const Simplified result = root_->Optimize(nullptr);
    if (result == Simplified::kKept) break;
    root_ = result == Simplified::kReplacedByChildren ? std::move(root_->children[0]) : nullptr;
  }
  if (root_) root_->Setup(*this, {});
}

QueryResult CQueryTree::DoQuery(QueryBackend& infobase, const SetPtr& searchedRecords,
                                QueryProgress* progress, bool countPartitions) {
  // Counts of records and counts of partitions can't be mixed, so switching the mode discards the
  // old counts. The sets are kept.
  if (std::exchange(countPartitions_, countPartitions) != countPartitions) ResetHitCount();
  path_.clear();
  hitTerms_ = nullptr;
  if (const uint64_t revision = infobase.GetRevision(); revision != revision_) {
    FreeSets();
    revision_ = revision;
  }

  if (storage::PageCache::IsMemoryLow()) infobase.GetSetCache().Free();
  const TimeShared shared(infobase, progress);
  try {
    if (IsPartitionTree() && !partitions_) partitions_ = GetPartitionRanges(infobase, partition_);
    QueryResult result;
    if (root_) {
      const Evaluation evaluation{infobase, progress, true, FindDeletedRecords(infobase)};
      result = root_->EvaluateRoot(evaluation, {searchedRecords, IsPartitionTree() ? partitions_ : nullptr});
    } else {
      result.hits = std::make_shared<const storage::CSmartSet>();
      if (IsPartitionTree()) result.partitions = std::make_shared<const storage::CRangeSet>();
    }
    // Results can cancel the query even now, so this call has to stay inside the try block.
    if (progress) progress->Results();
    return result;
  } catch (const common::CException& failure) {
    path_.clear();
    // Sets of nodes that were finished before the cancellation stay, so that a second DoQuery can
    // build on them. After any other failure, the sets of the nodes are freed and the shared cache
    // is flushed.
    if (failure.GetCode() == kCanceled) return {.isCanceled = true};
    FreeSets();
    infobase.GetSetCache().Flush();
    throw;
  }
}

bool CQueryTree::HasReachedResultLimit(const QueryResult& result) const {
  const auto* const ranked = dynamic_cast<const RankNode*>(root_.get());
  // With partitions, the limit applies to their number, not to the number of records. Finding
  // exactly `maxCount` results also counts as reaching the limit, even if there are no others.
  return ranked && (result.partitions ? result.partitions : result.hits)->GetCount() >= ranked->maxCount;
}

void CQueryTree::RemoveResultLimit(const CQueryTree& evaluatedTree) {
  auto* const ranked = dynamic_cast<RankNode*>(root_.get());
  const auto* const other = dynamic_cast<const RankNode*>(evaluatedTree.root_.get());
  if (ranked && other) ranked->RemoveResultLimit(*other);
}

bool CQueryTree::IsSimpleQuery() const {
  return !(IsPartitionTree() && partitionKind_ == Partition::kGiven) &&
         !dynamic_cast<const RankNode*>(root_.get());
}

SetPtr CQueryTree::DoSimpleQuery(QueryBackend& infobase) {
  // The error is checked before the root, so that an invalid query without nodes throws instead of
  // passing for an empty one.
  if (!error_.empty()) throw common::CException(TAV_FAILED, error_);
  if (!root_) return nullptr;
  if (!IsSimpleQuery()) common::CException::Throw(TAV_FAILED, msg::kInvalidQueryTree);
  // Sets from earlier evaluations mustn't be used here. The new ones are freed below because
  // `revision_` isn't updated, so DoQuery couldn't tell which revision they belong to.
  FreeSets();
  SetPtr found = root_->GetHitSet({infobase, nullptr, false, FindDeletedRecords(infobase)}, {});
  FreeSets();
  return found;
}

void CQueryTree::TransferSets(CQueryTree& oldTree) {
  if (root_ && oldTree.root_) root_->TransferSets(*oldTree.root_);
  if (partition_ == oldTree.partition_) partitions_ = oldTree.partitions_;
  // This also relabels sets that this tree already holds, so transfer before evaluating it. An old
  // revision does no harm, because DoQuery then frees the sets.
  revision_ = oldTree.revision_;
}

void CQueryTree::FreeSets() {
  partitions_ = nullptr;
  if (root_) root_->FreeSets();
}

void CQueryTree::RememberFoundRecords() {
  if (root_) root_->RememberFoundRecords();
  FreeSets();
}

void CQueryTree::ReuseFoundRecords(const CQueryTree& source, const storage::Set& evaluatedRecords,
                                   QueryBackend& infobase) {
  if (root_) root_->ReuseFoundRecords(*source.root_, evaluatedRecords, infobase);
  FreeSets();
}

void CQueryTree::ResetHitCount() {
  if (root_) root_->ResetHitCount();
}

bool CQueryTree::Compare(const CQueryTree& other) const {
  return root_ && other.root_ ? root_->Compare(*other.root_) : !root_ && !other.root_;
}

bool CQueryTree::IsSame(const CQueryTree& other) const {
  return Compare(other) && partition_ == other.partition_ && isSelected_ == other.isSelected_ &&
         error_ == other.error_;
}

bool CQueryTree::CompareCurrent(const CQueryTree& other) const {
  // Unlike Compare, this returns false for two empty trees.
  return root_ && other.root_ && root_->CompareCurrent(*other.root_, path_);
}

uint32_t CQueryTree::CountHits(const storage::Set& records) const {
  // Three hits in two chapters count as 2.
  return countPartitions_ && partitions_ ? RangesWithHits(*partitions_, records).GetCount()
                                         : records.GetCount();
}

std::vector<uint32_t> CQueryTree::FindHitPositions(QueryBackend& infobase,
                                                   const storage::CTumbler& record) const {
  if (!root_) return {};
  const storage::Set records{record};
  TextParsingQueryBackend rewritten(infobase, records);
  std::set<uint32_t> places;
  root_->FindHitPositions({rewritten}, record, places);
  return {places.begin(), places.end()};
}

const CHitList* CQueryTree::GetHitTermList(QueryBackend& infobase) {
  // Built at most once per evaluation. The tree owns the list, so the pointer is invalid after the
  // next DoQuery.
  if (root_ && !hitTerms_) {
    hitTerms_ = std::make_unique<CHitList>(infobase.GetTextField());
    root_->BuildHitTermList(*hitTerms_);
  }
  return hitTerms_.get();
}

bool CQueryTree::Map(QueryBackend& infobase, const MapProc& visitNode) const {
  return !root_ || MapNode(infobase.GetLanguageInfo(), *root_, visitNode);
}

}  // namespace retrieval
