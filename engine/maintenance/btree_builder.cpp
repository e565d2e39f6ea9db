#include "engine/maintenance/btree_builder.h"

#include "engine/storage/records/btree_page.h"

namespace engine {

using storage::EditLeafPage;
using storage::EditNodePage;
using storage::PageHandle;

BtreeBuilder::BtreeBuilder(storage::CTransaction& target, const storage::BITEMDESCRIPTOR& tree)
    : target_(target), tree_(tree) {
  target.GetWriteControl();
}

void BtreeBuilder::AppendEntry(common::Bytes entry) {
  if (entry.size() > storage::kMaxEntrySize) throw common::DamagedBytes();
  if (!leaf_) {
    leaf_ = target_.NewPage();
    EditLeafPage::Init(leaf_.WritableBytes()).Insert(0, entry);
    return;
  }
  EditLeafPage leaf(leaf_.WritableBytes());
  if (CompareKeys(tree_.elements, leaf.Span(leaf.Count() - 1), entry) >= 0) throw common::DamagedBytes();
  if (entry.size() + 2 <= leaf.Free()) return leaf.Insert(leaf.Count(), entry);

  PageHandle next = target_.NewPage();
  EditLeafPage fresh = EditLeafPage::Init(next.WritableBytes());
  fresh.Insert(0, entry);
  fresh.SetPreviousLeaf(leaf_.PageNumber());
  leaf.SetNextLeaf(next.PageNumber());
  AddChild(0, leaf_.PageNumber(), storage::MakeSeparator(tree_.elements, entry), next.PageNumber());
  leaf_ = std::move(next);
}

void BtreeBuilder::AddChild(size_t parentHeight, uint32_t previousChild, common::Bytes separator,
                            uint32_t child) {
  if (parentHeight == nodes_.size()) {
    PageHandle root = target_.NewPage();
    EditNodePage::Init(root.WritableBytes(), previousChild);
    nodes_.push_back(std::move(root));
  }
  EditNodePage node(nodes_[parentHeight].WritableBytes());
  if (separator.size() + 8 <= node.Free()) return node.InsertAfter(node.Count() - 1, separator, child);

  PageHandle next = target_.NewPage();
  EditNodePage::Init(next.WritableBytes(), child);
  AddChild(parentHeight + 1, nodes_[parentHeight].PageNumber(), separator, next.PageNumber());
  nodes_[parentHeight] = std::move(next);
}

void BtreeBuilder::FinishTree() {
  if (leaf_) target_.SetAddress(tree_.root, nodes_.empty() ? leaf_.PageNumber() : nodes_.back().PageNumber());
  leaf_.Release();
  nodes_.clear();
}

}  // namespace engine
