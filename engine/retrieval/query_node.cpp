/*
 * Implements the shared behaviour of query tree nodes: finding records, caching and counting them,
 * carrying results over to another tree, and comparing and displaying nodes. A search enters
 * through EvaluateRoot, which calls GetHitSet. On a cache miss, that calls the node's own
 * Evaluate, which can come back here through the helpers that evaluate children, so control
 * descends the tree while sets travel up. Setup must run first, because evaluating a child uses
 * the tree pointer it stores, and because the requested hit data is part of a node's identity.
 * Each node keeps its last set together with the scope it was evaluated for.
 */
#include "engine/retrieval/query_node.h"

#include <algorithm>
#include <typeinfo>

#include "common/exception.h"
#include "engine/retrieval/hits_after_record_changes.h"
#include "engine/retrieval/query_tree.h"
#include "language/enu/strings.h"

namespace retrieval {
namespace {

constexpr size_t kMaxShownLength = 255;

// Reports whether the search covers all records in the index. The sets in the index can then be used as they
// are.
bool IsEverything(const Evaluation& evaluation, const Scope& scope) {
  return !scope.universe && !scope.partitions && !evaluation.deletedRecords;
}

}  // namespace

void ThrowCanceled() {
  common::CException::Throw(kCanceled, msg::kOperationCanceled);
}

bool operator==(const Scope& a, const Scope& b) {
  return AreSame(a.universe, b.universe) && AreSame(a.partitions, b.partitions);
}

std::vector<const storage::CSmartSet*> GetSetPointers(const std::vector<HitSetPtr>& sets) {
  std::vector<const storage::CSmartSet*> pointers;
  for (const HitSetPtr& set : sets) pointers.push_back(set.get());
  return pointers;
}

void Append(common::ByteWriter& out, const STAVID& item, storage::HitData hits) {
  for (const uint32_t word : {item.serial, item.second, item.replicaLow, item.replicaHigh})
    out.WriteU32(word);
  // Bit 0 stands for frequencies and bit 1 for offsets, so a set with both gets 3 and one with
  // only offsets gets 2.
  out.WriteU8(static_cast<uint8_t>(hits.frequencies | hits.offsets << 1));
}

std::string Escape(std::string_view text, std::string_view specialCharacters) {
  std::string escaped;
  for (const char c : text) {
    if (c == '\\' || specialCharacters.find(c) != specialCharacters.npos) escaped += '\\';
    escaped += c;
  }
  return escaped;
}

// ---- Finding records

HitSetPtr CQueryTreeNode::GetHitSet(const Evaluation& evaluation, const Scope& scope) {
  // A cached set can lack a hit count, for example after ResetHitCount or TransferSets, so missing
  // counts are filled in before it is returned.
  if (set_ && scope_ == scope) {
    CountMissingHits(evaluation, scope);
    return set_;
  }
  // The old result is dropped before evaluation starts. If Evaluate throws because the user
  // cancels, the node is left without a set rather than with one from another scope.
  hitCount_ = kNotCounted;
  set_ = nullptr;
  HitSetPtr found = unlimitedSet_;
  if (!found) found = Evaluate(evaluation, scope);
  if (!found) found = std::make_shared<const storage::CSmartSet>();
  // A node that can't have children keeps its unlimited result as well, so a later call with a
  // different scope only has to limit it again instead of evaluating the node.
  if (GetMaxChildren() == 0) unlimitedSet_ = found;
  set_ = CanFindRecordsOutsideScope() ? LimitToScope(evaluation, scope, found) : found;
  scope_ = scope;
  hitCount_ = CountHits();
  if (evaluation.progress) evaluation.progress->Results();
  return set_;
}

std::optional<uint32_t> CQueryTreeNode::CountRecordsWithoutReading(const Evaluation& evaluation,
                                                                   const Scope& scope) const {
  // The count from the index covers all records, so it is of use only if nothing restricts the
  // search. If the set is already here or was requested before, no count is returned, and
  // EvaluateForIntersection then fetches the whole set.
  if (unlimitedSet_ || !IsEverything(evaluation, scope) || WasTermRequestedBefore(evaluation)) return {};
  return CountRecords(evaluation);
}

HitSetPtr CQueryTreeNode::GetHitSetInRecords(const Evaluation& evaluation,
                                             const storage::Set& records) const {
  // The result is deliberately not stored in the node: it is only a part of the matches, and
  // GetHitSet would later return it as the complete set.
  HitSetPtr found = LookUpTermInRecords(evaluation, records);
  if (evaluation.progress) evaluation.progress->Results();
  return found;
}

HitSetPtr CQueryTreeNode::LimitToScope(const Evaluation& evaluation, const Scope& scope,
                                       HitSetPtr set) const {
  if (evaluation.deletedRecords && Intersects(*set, *evaluation.deletedRecords))
    set = MakeHitSet(RemoveRecords(*set, *evaluation.deletedRecords));
  // Only the universe is applied here. Partitions don't remove records from the set.
  if (scope.universe) set = MakeHitSet(Intersect(*set, *scope.universe));
  return set;
}

void CQueryTreeNode::CountMissingHits(const Evaluation& evaluation, const Scope& scope) {
  // A set that was read is counted directly. Without one, the index can supply the count, but only
  // if the whole infobase is searched. The children are visited even if this node's count is
  // known.
  if (hitCount_ == kNotCounted && set_) hitCount_ = CountHits();
  if (hitCount_ == kNotCounted && IsEverything(evaluation, scope))
    hitCount_ = CountRecords(evaluation).value_or(kNotCounted);
  for (const auto& child : children) child->CountMissingHits(evaluation, scope);
}

uint32_t CQueryTreeNode::CountHits() const {
  return tree_ ? tree_->CountHits(*set_) : set_->GetCount();
}

QueryResult CQueryTreeNode::EvaluateRoot(const Evaluation& evaluation, const Scope& scope) {
  QueryResult result{.hits = GetHitSet(evaluation, scope)};
  // Replaces the count that GetHitSet has determined, because the root shows records or
  // partitions. With 12 records found in 3 chapters, the count is first 12 and then 3.
  hitCount_ = set_->GetCount();
  if (scope.partitions) {
    result.partitions = std::make_shared<const storage::CRangeSet>(RangesWithHits(*scope.partitions, *set_));
    hitCount_ = result.partitions->GetCount();
  }
  return result;
}

HitSetPtr CQueryTreeNode::EvaluateChildWithPath(size_t index, const Evaluation& evaluation,
                                                const Scope& scope) {
  struct Step {
    std::vector<size_t>& path;
    ~Step() { path.pop_back(); }
  };
  tree_->path_.push_back(index);
  // The destructor removes the index from the path even if the evaluation throws, so the path
  // always matches the current depth.
  Step step{tree_->path_};
  return children[index]->GetHitSet(evaluation, scope);
}

HitSetPtr CQueryTreeNode::EvaluateChild(size_t index, const Evaluation& evaluation, const Scope& scope) {
  return children[index]->AddMissingPositions(evaluation, EvaluateChildWithPath(index, evaluation, scope),
                                              {});
}

std::vector<HitSetPtr> CQueryTreeNode::EvaluateChildren(const Evaluation& evaluation, const Scope& scope) {
  std::vector<HitSetPtr> sets;
  for (size_t i = 0; i < children.size(); ++i) sets.push_back(EvaluateChild(i, evaluation, scope));
  return sets;
}

// Evaluates the rarest operands first. If an operand is much more common than the rarest one, reads only
// those of its records that also match the rarest one.
std::vector<HitSetPtr> CQueryTreeNode::EvaluateForIntersection(const Evaluation& evaluation,
                                                               const Scope& scope) {
  // An operand is looked up selectively if it has over 1000 records and the rarest set has fewer
  // than a quarter of its count. With 200 and 50,000 records, 200 is less than 12,500, so only
  // those 200 records are checked for the second operand.
  constexpr uint32_t kMany = 1000, kMuchMore = 4;
  std::vector<HitSetPtr> sets(children.size());
  std::vector<std::pair<uint32_t, size_t>> common;
  HitSetPtr rarest;
  const auto take = [&](size_t i, HitSetPtr found) {
    sets[i] = std::move(found);
    if (!rarest || sets[i]->GetCount() < rarest->GetCount()) rarest = sets[i];
  };
  for (size_t i = 0; i < children.size(); ++i) {
    const std::optional<uint32_t> count = children[i]->CountRecordsWithoutReading(evaluation, scope);
    if (count && *count > kMany)
      common.emplace_back(*count, i);
    else
      take(i, EvaluateChildWithPath(i, evaluation, scope));
  }
  // Ascending order matters: each set taken can become the new rarest one, which makes the
  // shortcut more likely for the bigger operands that follow. If all operands are common, the
  // first one is read completely.
  std::ranges::sort(common);
  for (const auto& [count, i] : common) {
    if (!rarest || rarest->GetCount() >= count / kMuchMore) {
      take(i, EvaluateChildWithPath(i, evaluation, scope));
    } else {
      take(i, children[i]->GetHitSetInRecords(evaluation, *rarest));
      // The node holds no set after a selective lookup, so the full count from the index is stored
      // as its hit count.
      children[i]->SetHitCount(count);
    }
  }
  // If the query has partitions, such as chapters, the operands can match different records in the same
  // partition. In that case, read the word positions for all records of each operand, not only for those that
  // match all operands.
  const std::vector<HitSetPtr> none;
  for (size_t i = 0; i < children.size(); ++i)
    sets[i] = children[i]->AddMissingPositions(evaluation, sets[i], scope.partitions ? none : sets);
  return sets;
}

void CQueryTreeNode::FindHitPositions(const Evaluation& evaluation, const storage::CTumbler& record,
                                      std::set<uint32_t>& positions) {
  if (!hits_.offsets || needsPositions_) return;  // as a part of a phrase, this node isn't a hit by itself
  const HitSetPtr found = GetHitSet(evaluation, {});
  if (found->Contains(record)) {
    const std::vector<uint32_t> own = HitsAfterRecordChanges::GetHitOffsets(*found, record);
    positions.insert(own.begin(), own.end());
  } else {
    for (const auto& child : children) child->FindHitPositions(evaluation, record, positions);
  }
}

void CQueryTreeNode::ResetHitCount() {
  // The sets are kept, so the next GetHitSet with the same scope only counts again.
  hitCount_ = kNotCounted;
  for (const auto& child : children) child->ResetHitCount();
}

void CQueryTreeNode::RememberFoundRecords() {
  if (set_) savedRecords_ = std::make_shared<const storage::Set>(*set_);
  for (const auto& child : children) child->RememberFoundRecords();
}

void CQueryTreeNode::ReuseFoundRecords(const CQueryTreeNode& source, const storage::Set& evaluatedRecords,
                                       QueryBackend& infobase) {
  savedRecords_ = source.savedRecords_;
  hitCount_ = source.hitCount_;
  if (!evaluatedRecords.Empty()) {
    const storage::Set now = set_ ? storage::Set(*set_) : storage::Set();
    // Results for evaluated records are replaced, others are kept. If records 1, 2 and 3 were
    // saved, 2 and 4 were evaluated and only 4 matches now, the result is 1, 3 and 4.
    if (savedRecords_)
      savedRecords_ =
          std::make_shared<const storage::Set>(Union(Difference(*savedRecords_, evaluatedRecords), now));
    hitCount_ =
        savedRecords_ ? tree_->CountHits(*savedRecords_) : CountRecords({infobase}).value_or(hitCount_);
  }
  // Both trees must have the same shape, because children are paired by index.
  for (size_t i = 0; i < children.size(); ++i)
    children[i]->ReuseFoundRecords(*source.children[i], evaluatedRecords, infobase);
}

CQueryTreeNode::Dependency CQueryTreeNode::GetDependency(bool hasPartition) const {
  Dependency dependency = GetOwnDependency(hasPartition);
  // Relies on the order of the enumerators, from the narrowest dependency to the widest.
  for (const auto& child : children) dependency = std::max(dependency, child->GetDependency(hasPartition));
  return dependency;
}

void CQueryTreeNode::FreeSets() {
  set_ = unlimitedSet_ = nullptr;
  wordings_.clear();
  scope_ = {};
  for (const auto& child : children) child->FreeSets();
}

bool CQueryTreeNode::TransferSets(CQueryTreeNode& oldNode) {
  bool same = IsEqual(oldNode);
  // The children are visited even if this node differs, so that unchanged operands keep their sets
  // when only the operator above them was changed.
  for (size_t i = 0; i < std::min(children.size(), oldNode.children.size()); ++i)
    same &= children[i]->TransferSets(*oldNode.children[i]);
  if (!same) return false;
  unlimitedSet_ = std::move(oldNode.unlimitedSet_);
  set_ = std::move(oldNode.set_);
  wordings_ = std::move(oldNode.wordings_);
  scope_ = std::move(oldNode.scope_);
  hitCount_ = kNotCounted;
  return true;
}

// ---- Comparing

std::string CQueryTreeNode::GetIdentity() const {
  common::ByteWriter out;
  out.Append(std::string_view(typeid(*this).name()));
  // The zero byte ends the class name, so that it can't run into the item data that follows.
  out.WriteU8(0);
  Append(out, item.id, hits_);
  WriteOwnIdentity(out);
  return {out.Get().begin(), out.Get().end()};
}

bool CQueryTreeNode::IsEqual(const CQueryTreeNode& other) const {
  return typeid(*this) == typeid(other) && children.size() == other.children.size() &&
         GetIdentity() == other.GetIdentity();
}

bool CQueryTreeNode::Compare(const CQueryTreeNode& other) const {
  return CompareCurrent(other, {});
}

bool CQueryTreeNode::CompareCurrent(const CQueryTreeNode& other, std::span<const size_t> nodePath) const {
  if (!IsEqual(other)) return false;
  // Siblings beside the path are ignored. For the path 1, 0, this compares the node, its child 1,
  // and that child's first child with everything below it. IsEqual has already ensured equal
  // numbers of children.
  if (!nodePath.empty())
    return children[nodePath[0]]->CompareCurrent(*other.children[nodePath[0]], nodePath.subspan(1));
  for (size_t i = 0; i < children.size(); ++i)
    if (!children[i]->Compare(*other.children[i])) return false;
  return true;
}

// ---- Displaying the query

std::string CQueryTreeNode::GetString() const {
  std::string shown;
  if (displayId != common::kQueryNone) {
    shown = '[';
    shown +=
        label.empty() ? std::string(common::CQueryParser::GetOperatorText(displayId)) : Escape(label, ",");
    shown += GetParameter() + ']';
  }
  shown += GetOperandText();
  return shown.substr(0, kMaxShownLength);
}

std::string CQueryTreeNode::GetNameParameter() const {
  return ',' + Escape(item.name, "]");
}

void CQueryTreeNode::BuildHitTermList(CHitList& list) const {
  // Children without hits are skipped, but those not counted yet are included, because kNotCounted
  // isn't 0.
  for (const auto& child : children)
    if (child->GetHitCount() != 0) child->BuildHitTermList(list);
}

// ---- After the tree has been built

CQueryTreeNode::Simplification CQueryTreeNode::Optimize(const CQueryTreeNode* parent) {
  constexpr double kMaxWeight = 1e9;
  const double factor = GetChildWeightFactor();
  // If a child is replaced by its own children, the loop optimizes these next.
  for (size_t i = 0; i < children.size();) {
    // Weights are multiplied in place on the way down: by default, a child of weight 3 under a
    // node of weight 2 gets 6. The limit keeps deep nesting from producing huge values.
    children[i]->weight = std::min(children[i]->weight * factor, kMaxWeight);
    const Simplification result = children[i]->Optimize(this);
    if (result == Simplification::kKept) {
      ++i;
      continue;
    }
    // The child is moved out before the erase, which would otherwise destroy it together with the
    // children that may take its place.
    const auto removedChild = std::move(children[i]);
    children.erase(children.begin() + i);
    if (result == Simplification::kReplacedByChildren)
      children.insert(children.begin() + i, std::make_move_iterator(removedChild->children.begin()),
                      std::make_move_iterator(removedChild->children.end()));
  }
  return Simplify(parent);
}

storage::HitData CQueryTreeNode::Setup(CQueryTree& tree, storage::HitData hitsToKeep) {
  tree_ = &tree;
  hits_ = hitsToKeep;
  // Keeps the original request, because the index may be unable to fulfil it and `hits_.offsets`
  // is then cleared.
  needsPositions_ = hitsToKeep.offsets;
  // If the index contains no positions, only phrases can provide them, because they read them from the texts.
  hits_.offsets &= item.positionSource != PositionSource::kUnknown;
  storage::HitData toChildren = GetHitDataForChildren(hits_);
  // Positions are requested from the children even if this node's index has none. If a child
  // reports that it provides them, the loop below sets `hits_.offsets` again, and the parent
  // learns of it through the return value.
  toChildren.offsets |= needsPositions_;
  for (const auto& child : children) {
    const storage::HitData found = child->Setup(tree, toChildren);
    hits_.frequencies |= found.frequencies;
    hits_.offsets |= found.offsets;
  }
  return hits_;
}

}  // namespace retrieval
