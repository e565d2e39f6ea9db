#include "engine/retrieval/permitted_records_query.h"

#include "common/exception.h"
#include "engine/retrieval/infobase_query_backend.h"
#include "engine/retrieval/query_tree.h"
#include "language/enu/strings.h"

namespace retrieval {
namespace {

// Parses a query. Don't keep the result for another evaluation, because the names and IDs in the query may
// refer to other items by then.
std::unique_ptr<CQueryTree> Parse(engine::CInfobase& infobase, const std::string& text) {
  std::unique_ptr<CQueryTree> tree = CreateQueryTree(infobase.Get<InfobaseQueryBackend>(), text);
  return tree->GetError().empty() && tree->GetRoot() && tree->IsSimpleQuery() ? std::move(tree) : nullptr;
}

class SecurityQuery final : public engine::SecurityQuery {
 public:
  SecurityQuery(engine::CInfobase& infobase, std::string text)
      : infobase_(infobase), text_(std::move(text)) {}

  AnySetPtr Evaluate() override {
    const std::unique_ptr<CQueryTree> tree = Parse(infobase_, text_);
    if (!tree) common::CException::Throw(TAV_FAILED, msg::kInvalidSecurityQuery, {text_});
    return tree->DoSimpleQuery(infobase_.Get<InfobaseQueryBackend>());
  }

 private:
  engine::CInfobase& infobase_;
  const std::string text_;
};

class QueryService final : public engine::QueryService {
 public:
  std::unique_ptr<engine::SecurityQuery> ParseSecurityQuery(engine::CInfobase& infobase,
                                                            const std::string& text) override {
    if (!Parse(infobase, text)) return nullptr;
    return std::make_unique<SecurityQuery>(infobase, text);
  }
};

[[maybe_unused]] const bool registered = [] {
  engine::GetServiceRegistry().queries = &GetQueryService();
  return true;
}();

}  // namespace

engine::QueryService& GetQueryService() {
  static auto* const service = new QueryService;  // never deleted: threads may still use it at exit
  return *service;
}

}  // namespace retrieval
