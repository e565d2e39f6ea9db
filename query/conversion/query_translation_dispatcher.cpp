#include "query/conversion/query_translation_dispatcher.h"

namespace query {
namespace {

ComponentResult WithPrefixOf(const SplitQuery& split, ComponentResult answer) {
  if (split.hasPrefix && answer.code == QUERY_OK) answer.text.insert(0, MakePrefix(split.component));
  return answer;
}

}  // namespace

void QueryTranslationDispatcher::SetInfobaseVersion(uint32_t version) {
  infobaseVersion_ = version;
  for (const auto& [name, component] : started_) component->SetInfobaseVersion(version);
}

const QueryComponentBinding& QueryTranslationDispatcher::Find(std::string_view name) {
  if (const auto found = started_.find(name); found != started_.end()) return *found->second;
  auto component = std::make_unique<QueryComponentBinding>(name, locale_);
  component->SetInfobaseVersion(infobaseVersion_);
  return *started_.emplace(name, std::move(component)).first->second;
}

ComponentResult QueryTranslationDispatcher::Translate(std::string_view query, const std::string& options) {
  const SplitQuery split = SplitPrefix(query);
  return Find(split.component).ClientToServer(split.query, options);
}

ComponentResult QueryTranslationDispatcher::TranslateNatural(std::string_view query,
                                                             const std::string& options) {
  const SplitQuery split = SplitPrefix(query, kNaturalComponent);
  return Find(split.component).ClientToServer(split.query, options);
}

ComponentResult QueryTranslationDispatcher::UnTranslate(std::string_view serverText) {
  const SplitQuery split = SplitPrefix(serverText);
  return Find(split.component).ServerToClient(split.query);
}

ComponentResult QueryTranslationDispatcher::Encode(std::string_view query) {
  const SplitQuery split = SplitPrefix(query);
  return WithPrefixOf(split, Find(split.component).Encode(split.query));
}

ComponentResult QueryTranslationDispatcher::Decode(std::string_view storedQuery, const std::string& options) {
  const SplitQuery split = SplitPrefix(storedQuery);
  return WithPrefixOf(split, Find(split.component).Decode(split.query, options));
}

}  // namespace query
