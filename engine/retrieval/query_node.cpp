#include "engine/retrieval/query_node.h"

#include <algorithm>
#include <typeinfo>

#include "common/exception.h"
#include "engine/retrieval/changed_hits.h"
#include "engine/retrieval/query_tree.h"
#include "language/enu/strings.h"

namespace retrieval {
namespace {

constexpr size_t kMaxShown = 255;

// Nothing is cut from what the index knows.
bool IsEverything(const Evaluation& evaluation, const Scope& scope) {
  return !scope.universe && !scope.partitions && !evaluation.gone;
}

}  // namespace

void ThrowCancelled() {
  common::CException::Throw(kCancelled, msg::kOperationCanceled);
}

bool operator==(const Scope& a, const Scope& b) {
  return AreSame(a.universe, b.universe) && AreSame(a.partitions, b.partitions);
}

std::vector<const storage::CSmartSet*> Pointers(const std::vector<HitSetPtr>& sets) {
  std::vector<const storage::CSmartSet*> pointers;
  for (const HitSetPtr& set : sets) pointers.push_back(set.get());
  return pointers;
}

void Append(common::ByteWriter& out, const STAVID& item, storage::Hits hits) {
  for (const uint32_t word : {item.serial, item.second, item.replicaLow, item.replicaHigh}) out.U32(word);
  out.U8(static_cast<uint8_t>(hits.frequencies | hits.offsets << 1));
}

std::string Escape(std::string_view text, std::string_view special) {
  std::string escaped;
  for (const char c : text) {
    if (c == '\\' || special.find(c) != special.npos) escaped += '\\';
    escaped += c;
  }
  return escaped;
}

// ---- records

HitSetPtr CQueryTreeNode::GetHitSet(const Evaluation& evaluation, const Scope& scope) {
  if (set_ && scope_ == scope) {
    Recount(evaluation, scope);
    return set_;
  }
  hitCount_ = kNotCounted;
  set_ = nullptr;
  HitSetPtr found = whole_;
  if (!found) found = Evaluate(evaluation, scope);
  if (!found) found = std::make_shared<const storage::CSmartSet>();
  if (GetMaxChildren() == 0) whole_ = found;
  set_ = MayLeaveScope() ? Cut(evaluation, scope, found) : found;
  scope_ = scope;
  hitCount_ = CountHits();
  if (evaluation.progress) evaluation.progress->Results();
  return set_;
}

std::optional<uint32_t> CQueryTreeNode::CountUnread(const Evaluation& evaluation, const Scope& scope) const {
  if (whole_ || !IsEverything(evaluation, scope) || WasAskedFor(evaluation)) return {};
  return CountRecords(evaluation);
}

HitSetPtr CQueryTreeNode::GetHitSetAmong(const Evaluation& evaluation, const storage::Set& among) const {
  HitSetPtr found = LookUpAmong(evaluation, among);
  if (evaluation.progress) evaluation.progress->Results();
  return found;
}

HitSetPtr CQueryTreeNode::Cut(const Evaluation& evaluation, const Scope& scope, HitSetPtr set) const {
  if (evaluation.gone && Intersects(*set, *evaluation.gone)) set = Share(Without(*set, *evaluation.gone));
  if (scope.universe) set = Share(Within(*set, *scope.universe));
  return set;
}

void CQueryTreeNode::Recount(const Evaluation& evaluation, const Scope& scope) {
  if (hitCount_ == kNotCounted && set_) hitCount_ = CountHits();
  if (hitCount_ == kNotCounted && IsEverything(evaluation, scope))
    hitCount_ = CountRecords(evaluation).value_or(kNotCounted);
  for (const auto& child : children) child->Recount(evaluation, scope);
}

uint32_t CQueryTreeNode::CountHits() const {
  return tree_ ? tree_->CountHits(*set_) : set_->GetCount();
}

QueryResult CQueryTreeNode::EvaluateRoot(const Evaluation& evaluation, const Scope& scope) {
  QueryResult result{.hits = GetHitSet(evaluation, scope)};
  hitCount_ = set_->GetCount();
  if (scope.partitions) {
    result.partitions = std::make_shared<const storage::CRangeSet>(WithHits(*scope.partitions, *set_));
    hitCount_ = result.partitions->GetCount();
  }
  return result;
}

HitSetPtr CQueryTreeNode::FindChild(size_t index, const Evaluation& evaluation, const Scope& scope) {
  struct Step {
    std::vector<size_t>& path;
    ~Step() { path.pop_back(); }
  };
  tree_->path_.push_back(index);
  Step step{tree_->path_};
  return children[index]->GetHitSet(evaluation, scope);
}

HitSetPtr CQueryTreeNode::EvaluateChild(size_t index, const Evaluation& evaluation, const Scope& scope) {
  return children[index]->AddPlaces(evaluation, FindChild(index, evaluation, scope), {});
}

std::vector<HitSetPtr> CQueryTreeNode::EvaluateChildren(const Evaluation& evaluation, const Scope& scope) {
  std::vector<HitSetPtr> sets;
  for (size_t i = 0; i < children.size(); ++i) sets.push_back(EvaluateChild(i, evaluation, scope));
  return sets;
}

// The rarest first: of a word that is much more common only what stands in its records is read.
std::vector<HitSetPtr> CQueryTreeNode::EvaluateShared(const Evaluation& evaluation, const Scope& scope) {
  constexpr uint32_t kMany = 1000, kMuchMore = 4;
  std::vector<HitSetPtr> sets(children.size());
  std::vector<std::pair<uint32_t, size_t>> common;
  HitSetPtr rarest;
  const auto take = [&](size_t i, HitSetPtr found) {
    sets[i] = std::move(found);
    if (!rarest || sets[i]->GetCount() < rarest->GetCount()) rarest = sets[i];
  };
  for (size_t i = 0; i < children.size(); ++i) {
    const std::optional<uint32_t> count = children[i]->CountUnread(evaluation, scope);
    if (count && *count > kMany)
      common.emplace_back(*count, i);
    else
      take(i, FindChild(i, evaluation, scope));
  }
  std::ranges::sort(common);
  for (const auto& [count, i] : common) {
    if (!rarest || rarest->GetCount() >= count / kMuchMore) {
      take(i, FindChild(i, evaluation, scope));
    } else {
      take(i, children[i]->GetHitSetAmong(evaluation, *rarest));
      children[i]->SetHitCount(count);
    }
  }
  // Operands that are joined by range may stand in different records.
  const std::vector<HitSetPtr> none;
  for (size_t i = 0; i < children.size(); ++i)
    sets[i] = children[i]->AddPlaces(evaluation, sets[i], scope.partitions ? none : sets);
  return sets;
}

void CQueryTreeNode::FindPlaces(const Evaluation& evaluation, const storage::CTumbler& record,
                                std::set<uint32_t>& places) {
  if (!hits_.offsets || needsPlaces_) return;  // an operand is no hit by itself
  const HitSetPtr found = GetHitSet(evaluation, {});
  if (found->Contains(record)) {
    const std::vector<uint32_t> own = ChangedHits::OffsetsIn(*found, record);
    places.insert(own.begin(), own.end());
  } else {
    for (const auto& child : children) child->FindPlaces(evaluation, record, places);
  }
}

void CQueryTreeNode::ResetHitCount() {
  hitCount_ = kNotCounted;
  for (const auto& child : children) child->ResetHitCount();
}

void CQueryTreeNode::RememberRecords() {
  if (set_) remembered_ = std::make_shared<const storage::Set>(*set_);
  for (const auto& child : children) child->RememberRecords();
}

void CQueryTreeNode::TakeRecords(const CQueryTreeNode& same, const storage::Set& asked,
                                 SearchedInfobase& infobase) {
  remembered_ = same.remembered_;
  hitCount_ = same.hitCount_;
  if (!asked.Empty()) {
    const storage::Set now = set_ ? storage::Set(*set_) : storage::Set();
    if (remembered_)
      remembered_ = std::make_shared<const storage::Set>(Union(Difference(*remembered_, asked), now));
    hitCount_ = remembered_ ? tree_->CountHits(*remembered_) : CountRecords({infobase}).value_or(hitCount_);
  }
  for (size_t i = 0; i < children.size(); ++i) children[i]->TakeRecords(*same.children[i], asked, infobase);
}

CQueryTreeNode::Reach CQueryTreeNode::GetReach(bool hasPartition) const {
  Reach reach = GetOwnReach(hasPartition);
  for (const auto& child : children) reach = std::max(reach, child->GetReach(hasPartition));
  return reach;
}

void CQueryTreeNode::FreeSets() {
  set_ = whole_ = nullptr;
  scope_ = {};
  for (const auto& child : children) child->FreeSets();
}

bool CQueryTreeNode::TransferSets(CQueryTreeNode& old) {
  bool same = IsEqual(old);
  for (size_t i = 0; i < std::min(children.size(), old.children.size()); ++i)
    same &= children[i]->TransferSets(*old.children[i]);
  if (!same) return false;
  whole_ = std::move(old.whole_);
  set_ = std::move(old.set_);
  scope_ = std::move(old.scope_);
  hitCount_ = kNotCounted;
  return true;
}

// ---- comparing

std::string CQueryTreeNode::GetIdentity() const {
  common::ByteWriter out;
  out.Append(std::string_view(typeid(*this).name()));
  out.U8(0);
  Append(out, item.id, hits_);
  Describe(out);
  return {out.Get().begin(), out.Get().end()};
}

bool CQueryTreeNode::IsEqual(const CQueryTreeNode& other) const {
  return typeid(*this) == typeid(other) && children.size() == other.children.size() &&
         GetIdentity() == other.GetIdentity();
}

bool CQueryTreeNode::Compare(const CQueryTreeNode& other) const {
  return CompareCurrent(other, {});
}

bool CQueryTreeNode::CompareCurrent(const CQueryTreeNode& other, std::span<const size_t> path) const {
  if (!IsEqual(other)) return false;
  if (!path.empty()) return children[path[0]]->CompareCurrent(*other.children[path[0]], path.subspan(1));
  for (size_t i = 0; i < children.size(); ++i)
    if (!children[i]->Compare(*other.children[i])) return false;
  return true;
}

// ---- showing

std::string CQueryTreeNode::GetString() const {
  std::string shown;
  if (displayId != common::kQueryNone) {
    shown = '[';
    shown +=
        label.empty() ? std::string(common::CQueryParser::GetOperatorText(displayId)) : Escape(label, ",");
    shown += GetParameter() + ']';
  }
  shown += GetOperand();
  return shown.substr(0, kMaxShown);
}

std::string CQueryTreeNode::GetNameParameter() const {
  return ',' + Escape(item.name, "]");
}

void CQueryTreeNode::BuildHitTermList(CHitList& list) const {
  for (const auto& child : children)
    if (child->GetHitCount() != 0) child->BuildHitTermList(list);
}

// ---- after building

CQueryTreeNode::Simplified CQueryTreeNode::Optimize(const CQueryTreeNode* parent) {
  constexpr double kMaxWeight = 1e9;
  const double factor = GetFactor();
  // What a lifted child leaves in its place is looked at in its turn.
  for (size_t i = 0; i < children.size();) {
    children[i]->weight = std::min(children[i]->weight * factor, kMaxWeight);
    const Simplified result = children[i]->Optimize(this);
    if (result == Simplified::kKept) {
      ++i;
      continue;
    }
    const auto gone = std::move(children[i]);
    children.erase(children.begin() + i);
    if (result == Simplified::kLifted)
      children.insert(children.begin() + i, std::make_move_iterator(gone->children.begin()),
                      std::make_move_iterator(gone->children.end()));
  }
  return Simplify(parent);
}

storage::Hits CQueryTreeNode::Setup(CQueryTree& tree, storage::Hits passed) {
  tree_ = &tree;
  hits_ = passed;
  needsPlaces_ = passed.offsets;
  const storage::Hits toChildren = PassHits(hits_);
  for (const auto& child : children) {
    const storage::Hits found = child->Setup(tree, toChildren);
    hits_.frequencies |= found.frequencies;
    hits_.offsets |= found.offsets;
  }
  return hits_;
}

}  // namespace retrieval
