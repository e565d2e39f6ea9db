// The headings of a level under a contents path, sorted, as long as nobody writes a record.
#pragma once

#include <memory>
#include <string>
#include <vector>

#include "engine/model/infobase.h"

namespace engine {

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

}  // namespace engine
