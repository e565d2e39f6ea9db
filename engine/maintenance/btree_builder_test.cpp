#include "engine/maintenance/btree_builder.h"

#include <gtest/gtest.h>

#include "engine/storage/database_items/item_iterator.h"
#include "engine/storage/infobase_file/in_memory_transaction.h"
#include "engine/storage/records/btree_checker.h"

namespace engine {
namespace {

using storage::CBTextTerm;

TEST(TreeWriterTest, CreatesTreesThatCanBeReadAndChanged) {
  const storage::BITEMDESCRIPTOR& tree = CBTextTerm::kKind.trees[0];
  for (const uint32_t count : {0, 1, 2, 300, 60000}) {
    storage::CMemTransaction memory;
    memory.StartSubtransaction();
    const auto makeTerm = [](uint32_t number) {
      CBTextTerm term;
      term.word = std::string(number % 100, 'a') + std::to_string(number);
      term.field.serial = number / 100;  // the field is compared before the word
      term.count = number;
      return term;
    };
    const auto checkTree = [&] {
      storage::BtreeChecker checker(memory);
      checker.CheckTree({memory, tree.root, tree.elements});
      EXPECT_EQ(checker.Problems().size(), 0u) << checker.Problems()[0];
    };
    std::vector<CBTextTerm> terms;
    for (uint32_t number = 0; number < count; ++number) terms.push_back(makeTerm(number));
    std::sort(terms.begin(), terms.end(), [](const CBTextTerm& a, const CBTextTerm& b) {
      return std::tie(a.field.serial, a.word) < std::tie(b.field.serial, b.word);
    });

    BtreeBuilder writer(memory, tree);
    for (const CBTextTerm& term : terms) writer.Append(term);
    if (count > 0) {
      EXPECT_THROW(writer.Append(terms.back()), common::DamagedBytes);
    }
    writer.FinishTree();
    checkTree();
    auto expected = terms.begin();
    for (const CBTextTerm& term : storage::AllItems<CBTextTerm>(memory)) {
      ASSERT_NE(expected, terms.end());
      EXPECT_EQ(term.count, expected++->count);
    }
    EXPECT_EQ(expected, terms.end());

    for (uint32_t number = 0; number < count; number += 7) storage::PhysicalRemove(memory, makeTerm(number));
    for (uint32_t number = count; number < count + 500; ++number) storage::Store(memory, makeTerm(number));
    for (uint32_t number = 0; number < count; number += 7) storage::Store(memory, makeTerm(number));
    checkTree();
    EXPECT_EQ(storage::CBPlusTree(memory, tree.root, tree.elements).Count(), count + 500);
  }
}

}  // namespace
}  // namespace engine
