/*
 * Keeps, for an infobase, a query that decides which records its user may see, and narrows sets of
 * records down to them. SetSecuritySet parses and installs the query; GetSecuritySet evaluates it
 * on first use and reuses the result until the set cache has been flushed or the infobase changes.
 * ApplySecuritySet then intersects a given set with it. The free functions share one SecuritySet
 * object, which the infobase supplies by its type.
 */
#include "engine/model/records_visible_to_user.h"

#include "common/exception.h"
#include "language/enu/strings.h"

namespace engine {

using storage::CBasicSet;

namespace {

class SecuritySet final : public InfobasePart {
 public:
  explicit SecuritySet(CInfobase& infobase) : infobase_(infobase) {}

  void SetQuery(const std::string& text) {
    std::unique_ptr<SecurityQuery> query;
    if (!text.empty()) {
      if (QueryService* queries = GetServiceRegistry().queries)
        query = queries->ParseSecurityQuery(infobase_, text);
      if (!query) common::CException::Throw(TAV_FAILED, msg::kInvalidSecurityQuery, {text});
    }
    // Reached only with a parsed query or an empty text, so a failure above has changed nothing.
    query_ = std::move(query);
    visible_.reset();
    infobase_.GetSetCache().Flush();  // cached sets may depend on which records are visible
  }

  bool HasQuery() const { return query_ != nullptr; }
  std::shared_ptr<const CBasicSet> Get() {
    if (!query_) return nullptr;
    // The cached sets are dropped whenever records or the index change. In this case, the visible records
    // must be determined again.
    if (const uint64_t flushCount = infobase_.GetSetCache().GetFlushCount();
        !visible_ || flushCount != flushCount_) {
      visible_ = query_->Evaluate();
      // The count was read before Evaluate, so a flush during the evaluation makes the next call
      // evaluate again.
      flushCount_ = flushCount;
    }
    return visible_;
  }

  void OnChange(Change) override { visible_.reset(); }

 private:
  CInfobase& infobase_;
  std::unique_ptr<SecurityQuery> query_;  // null if all records are visible
  std::shared_ptr<const CBasicSet> visible_;
  uint64_t flushCount_ = 0;
};

}  // namespace

void SetSecuritySet(CInfobase& infobase, const std::string& text) {
  infobase.Get<SecuritySet>().SetQuery(text);
}

bool HasSecuritySet(CInfobase& infobase) {
  return infobase.Get<SecuritySet>().HasQuery();
}

std::shared_ptr<const CBasicSet> GetSecuritySet(CInfobase& infobase) {
  return infobase.Get<SecuritySet>().Get();
}

std::shared_ptr<const CBasicSet> ApplySecuritySet(CInfobase& infobase, std::shared_ptr<const CBasicSet> set) {
  const std::shared_ptr<const CBasicSet> visible = GetSecuritySet(infobase);
  return visible ? std::make_shared<storage::Set>(
                       storage::Intersection(visible->GetOrderedSet(), set->GetOrderedSet()))
                 : set;
}

}  // namespace engine
