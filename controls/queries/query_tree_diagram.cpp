#include "controls/queries/query_tree_diagram.h"

#include <algorithm>
#include <cstring>
#include <deque>

#include "controls/errors/exceptions_and_error_codes.h"
#include "controls/queries/localized_keywords.h"
#include "controls/queries/strings.enu.h"
#include "query/engine_query_error_and_comment_parser.h"
#include "query/query_part_hit_count_labels.h"

namespace controls {
namespace {

constexpr size_t kMaxMessage = 272;
constexpr int32_t kMargin = 5, kOperatorGap = 10;
constexpr ZPOINT kClearance{2, 0};  // space between a label and the lines next to it

size_t CountChildren(const MapNode& node, size_t available) {
  return node.kind == QUERYMAP_OPERATOR ? std::min<size_t>(node.childCount, available) : 0;
}

// Removes the last `count` nodes from `open`, links them as siblings, and returns the first one.
tagQUERYMAPNODEA* TakeSiblings(std::vector<tagQUERYMAPNODEA*>& open, size_t count) {
  tagQUERYMAPNODEA* first = nullptr;
  for (; count > 0; --count, open.pop_back()) {
    open.back()->next = first;
    if (first) first->previous = open.back();
    first = open.back();
  }
  return first;
}

void Flatten(const tagQUERYMAPNODEA* node, MapNodes& nodes) {
  for (; node; node = node->next) {
    Flatten(node->firstChild, nodes);
    nodes.push_back(
        {node->kind, node->childCount, {node->text, strnlen(node->text, sizeof node->text)}, node->hits});
  }
}

// Returns a message about the first field, highlighter or group in the query that the infobase doesn't have.
// The names are taken from the text of the query, because the query map shows all three kinds as fields.
std::string DescribeMissingItem(tagTAV* infobase, std::string_view serverText) {
  using query::QUERYTOKEN;
  static constexpr struct {
    QUERYTOKEN kind;
    decltype(&Tav_GetFieldIDA) find;
    uint32_t text;
  } kKinds[] = {{QUERYTOKEN::kField, Tav_GetFieldIDA, msg::kNoSuchField},
                {QUERYTOKEN::kHighlighter, Tav_GetHighlighterIDA, msg::kNoSuchHighlighter},
                {QUERYTOKEN::kGroup, Tav_GetGroupIDA, msg::kNoSuchGroup}};
  for (const auto& [kind, name] : query::FindNamedItems(serverText)) {
    // Notes and popups are searched as fields. An infobase that contains none doesn't have these fields,
    // which is not an error.
    if (name == query::kNoteField || name == query::kPopupField) continue;
    tagTAVID id;
    for (const auto& known : kKinds)
      if (known.kind == kind && known.find(infobase, name.c_str(), &id) == TAV_NOT_FOUND)
        return Ctl_Text(known.text, {name});
  }
  return {};
}

}  // namespace

MapNodes ReadQueryMap(tagTAVBINDER* binder) {
  struct Reading {
    MapNodes nodes;
    int32_t code = ZRCTRL_OK;
  } reading;
  const auto addNode = [](void* user, uint32_t kind, uint32_t children, const char* text,
                          uint32_t hits) -> int32_t {
    Reading& into = *static_cast<Reading*>(user);
    into.code = Guarded([&] {
      std::string line = text ? std::string(text, strcspn(text, "\n")) : "";
      if (kind == QUERYMAP_MESSAGE && line.empty()) line = Ctl_Text(msg::kFaultyQuery);
      into.nodes.push_back({kind, children, std::move(line), hits});
    });
    return into.code == ZRCTRL_OK;
  };
  Check(Tav_EnumQueryMapA(binder, addNode, &reading));
  CheckLibraryCode(reading.code);
  return std::move(reading.nodes);
}

// If a query contains an error, the engine evaluates the part before it, and reports the error only in the
// query map.
std::string FindQueryError(const MapNodes& nodes) {
  const auto error = std::ranges::find(nodes, uint32_t{QUERYMAP_MESSAGE}, &MapNode::kind);
  return error != nodes.end() ? error->text : "";
}

// The engine doesn't treat the unknown name of a field, highlighter or group as an error, so these names are
// checked here.
std::string FindQueryFault(tagTAVBINDER* binder) {
  const MapNodes nodes = ReadQueryMap(binder);
  if (std::string error = FindQueryError(nodes); !error.empty()) return error;
  if (nodes.empty() || nodes.back().hits != 0) return {};
  return DescribeMissingItem(Tav_GetBinderTav(binder), Tav_GetBinderQueryA(binder));
}

MapNodes LabelMap(const MapNodes& nodes, bool isOlderInfobase) {
  const query::LocalizedKeywords vocabulary = GetLibraryKeywords();
  MapNodes labeled;
  for (MapNode node : nodes) {
    if (node.kind == QUERYMAP_MESSAGE) {
      node.text = node.text.substr(0, kMaxMessage);
    } else {
      const std::string label = isOlderInfobase ? node.text : query::TranslateMap(node.text, vocabulary);
      // Ranked queries join their terms with "+". This operator is left out, because it means nothing to
      // users.
      if (label == "+") continue;
      node.text = query::MakeHitLabel(label, node.hits, vocabulary);
    }
    labeled.push_back(std::move(node));
  }
  return labeled;
}

MapNodes LabelMap(const MapNodes& nodes, const query::QueryComponentBinding& component,
                  const char* serverText) {
  const query::EntryPoints& entries = component.GetEntryPoints();
  if (nodes.empty() || !entries.Query_TranslateMapA) return {};
  std::deque<tagQUERYMAPNODEA> tree;
  std::vector<tagQUERYMAPNODEA*> open;
  for (const MapNode& node : nodes) {
    const size_t children = CountChildren(node, open.size());
    tree.push_back({.kind = node.kind,
                    .hits = node.hits,
                    .childCount = static_cast<uint32_t>(children),
                    .firstChild = TakeSiblings(open, children)});
    node.text.copy(tree.back().text, sizeof tree.back().text - 1);
    open.push_back(&tree.back());
  }

  tagQUERYMAPNODEA* copy = nullptr;
  if (entries.Query_TranslateMapA(component.Handle(), serverText, TakeSiblings(open, open.size()), &copy) !=
      QUERY_OK)
    Fail(ZRCTRL_FAILED, msg::kMissingQueryComponent);
  MapNodes labeled;
  const int32_t code = Guarded([&] { Flatten(copy, labeled); });
  if (entries.Query_FreeMapA) entries.Query_FreeMapA(component.Handle(), copy);
  CheckLibraryCode(code);
  return labeled;
}

MapLayout LayOutMap(const MapNodes& nodes, int32_t lineHeight,
                    const std::function<int32_t(std::string_view)>& measureWidth) {
  MapLayout layout;
  std::vector<ZPOINT> ends;  // top right corners of the texts that don't belong to an operator yet
  int32_t nextLine = kMargin;
  for (const MapNode& node : nodes) {
    ZPOINT position{kMargin, nextLine};
    if (const size_t children = CountChildren(node, ends.size())) {
      const auto first = ends.end() - static_cast<ptrdiff_t>(children);
      const ZPOINT top = *first, bottom = ends.back(), middle{0, lineHeight / 2};
      position = {std::ranges::max_element(first, ends.end(), {}, &ZPOINT::x)->x + kOperatorGap,
                  (top.y + bottom.y) / 2};
      const int32_t lineX = position.x - kOperatorGap / 2;
      const ZPOINT corners[] = {top + kClearance, {lineX, top.y}, {lineX, bottom.y}, bottom + kClearance};
      for (size_t i = 1; i < std::size(corners); ++i)
        layout.lines.emplace_back(corners[i - 1] + middle, corners[i] + middle);
      layout.lines.emplace_back(ZPOINT{lineX, position.y} + middle, position - kClearance + middle);
      ends.erase(first, ends.end());
    } else {
      nextLine += lineHeight;
    }
    ends.push_back({position.x + measureWidth(node.text), position.y});
    layout.texts.push_back({position, node.text, node.kind == QUERYMAP_MESSAGE});
    layout.size = {std::max(layout.size.width, ends.back().x + kOperatorGap), nextLine + kOperatorGap};
  }
  return layout;
}

}  // namespace controls
