// Operators that find headings by their text, and branches of the table of contents.
#pragma once

#include "engine/retrieval/record_and_heading_sets.h"
#include "engine/retrieval/term_node.h"

namespace retrieval {

// Finds headings by a path that consists of the texts of headings. The first text belongs to a heading of a
// certain level, the second one to a heading below it, and so on. Can also include all records below the
// headings that were found.
class HeadingsNode final : public LeafNode {
 public:
  HeadingsNode(std::string path, bool includeContents)
      : LeafNode(includeContents ? common::kQueryTocHeadings : common::kQueryHeadings),
        path_(std::move(path)),
        includeContents_(includeContents) {}

 protected:
  HitSetPtr Evaluate(const Evaluation& evaluation, const Scope&) override {
    return GetCachedOrFind(evaluation, GetIdentity(), [&] { return Find(evaluation.infobase); });
  }
  void WriteOwnIdentity(common::ByteWriter& out) const override {
    out.WriteU8(includeContents_);
    out.Append(path_);
  }
  std::string GetParameter() const override { return GetNameParameter(); }

 private:
  HitSetPtr Find(QueryBackend& infobase) const {
    const SetPtr records = infobase.FieldSetGet(infobase.GetTextField());
    if (IsNone(item.id)) return MakeHitSet(storage::CSmartSet(*records));
    STAVID level{};
    storage::CSmartSet headings(infobase.FindHeadings(item.id, path_, &level));
    if (!includeContents_) return MakeHitSet(std::move(headings));
    return MakeHitSet(Children(headings, *GetLevelBranches(infobase, level), *records, {}));
  }

  const std::string path_;  // texts separated by '\1'; if empty, all headings of the level (`item`) match
  const bool includeContents_;
};

// Finds a heading by its ID, with all records below it.
class BranchNode final : public LeafNode {
 public:
  BranchNode() : LeafNode(common::kQueryTocNode) {}

 protected:
  HitSetPtr Evaluate(const Evaluation& evaluation, const Scope&) override {
    QueryBackend& infobase = evaluation.infobase;
    const QueryBackend::Branch branch = infobase.GetBranch(item.id);
    return MakeHitSet(storage::CSmartSet(
        SelectRange(*infobase.FieldSetGet(infobase.GetTextField()), branch.from, branch.to)));
  }
};

}  // namespace retrieval
