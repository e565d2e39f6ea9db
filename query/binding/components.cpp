#include "query/binding/components.h"

namespace query {
namespace {

Answer WithPrefixOf(const SplitQuery& split, Answer answer) {
  if (split.hasPrefix && answer.code == QUERY_OK) answer.text.insert(0, MakePrefix(split.component));
  return answer;
}

}  // namespace

void Components::SetInfobaseVersion(uint32_t version) {
  infobaseVersion_ = version;
  for (const auto& [name, component] : started_) component->SetInfobaseVersion(version);
}

const QueryComponentBinding& Components::Find(std::string_view name) {
  if (const auto found = started_.find(name); found != started_.end()) return *found->second;
  auto component = std::make_unique<QueryComponentBinding>(name, locale_);
  component->SetInfobaseVersion(infobaseVersion_);
  return *started_.emplace(name, std::move(component)).first->second;
}

Answer Components::Translate(std::string_view query, const std::string& options) {
  const SplitQuery split = SplitPrefix(query);
  return Find(split.component).ClientToServer(split.rest, options);
}

Answer Components::TranslateNatural(std::string_view query, const std::string& options) {
  const SplitQuery split = SplitPrefix(query, kNaturalComponent);
  return Find(split.component).ClientToServer(split.rest, options);
}

Answer Components::UnTranslate(std::string_view serverText) {
  const SplitQuery split = SplitPrefix(serverText);
  return Find(split.component).ServerToClient(split.rest);
}

Answer Components::Encode(std::string_view query) {
  const SplitQuery split = SplitPrefix(query);
  return WithPrefixOf(split, Find(split.component).Encode(split.rest));
}

Answer Components::Decode(std::string_view stored, const std::string& options) {
  const SplitQuery split = SplitPrefix(stored);
  return WithPrefixOf(split, Find(split.component).Decode(split.rest, options));
}

}  // namespace query
