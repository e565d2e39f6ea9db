// Headings as readers browse them.
#pragma once

#include <memory>
#include <string>
#include <vector>

#include "engine/model/infobase.h"
#include "engine/model/name_list.h"

namespace engine {

// The headings of a level under a contents path, sorted, as long as nobody writes a record.
class HeadingLists final : public InfobasePart {
 public:
  using Texts = std::vector<std::string>;  // each text once

  explicit HeadingLists(CInfobase& infobase) : infobase_(infobase) {}

  std::shared_ptr<const Texts> Get(const STAVID& level, std::string_view path);

  void Forget() { lists_.clear(); }
  void Changed(Change) override { Forget(); }

 private:
  static constexpr size_t kMost = 8;
  struct List {
    STAVID level;
    std::string path;
    std::shared_ptr<const Texts> texts;
  };

  CInfobase& infobase_;
  std::vector<List> lists_;
};

// These throw code 2 when there is nothing to deliver.
void IterateChildren(CInfobase& infobase, const STAVID& heading, const ListRequest& request);
void IterateHeadings(CInfobase& infobase, const storage::Set& headings, const ListRequest& request);
// In the order of their texts; the request's pattern does not count.
void IterateHeadings(CInfobase& infobase, const STAVID& level, std::string_view path,
                     const ListRequest& request);

}  // namespace engine
