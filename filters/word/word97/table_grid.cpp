#include "filters/word/word97/table_grid.h"

#include <algorithm>
#include <utility>

namespace word::modern {
namespace {

// Edges up to `kClose` twips apart are joined. If there are too many columns, this distance increases up to
// `kFarthest`.
constexpr int32_t kClose = 100, kFarthest = 4 * kClose;

bool HasRoom(const std::vector<int32_t>& edges) {
  return edges.size() <= TAVTABLE_MAX_COLUMNS + 1;
}

}  // namespace

bool TableGrid::Add(const Row& row, Edges* edges) {
  bool isNew = false;
  int32_t left = INT32_MIN;
  for (size_t i = 0; i < std::min(row.tap.edges.size(), row.cellCount + 1); ++i) {
    const int32_t edge = row.tap.edges[i];
    const auto [known, isAdded] = edges->emplace(edge, left);
    isNew |= isAdded || known->second < left;
    known->second = std::max(known->second, std::exchange(left, edge));
  }
  return isNew;
}

bool TableGrid::AddRow(const Row& row) {
  Edges edges = edges_;
  if (!Add(row, &edges)) return true;
  if (!HasRoom(JoinEdges(edges, kFarthest))) return false;
  edges_ = std::move(edges);
  return true;
}

std::vector<int32_t> TableGrid::GetEdges() const {
  for (int32_t distance = kClose;; distance *= 2) {
    std::vector<int32_t> joined = JoinEdges(edges_, distance);
    if (distance >= kFarthest || HasRoom(joined)) return joined;
  }
}

std::vector<int32_t> TableGrid::JoinEdges(const Edges& edges, int32_t maxDistance) {
  std::vector<int32_t> joined;
  int32_t first = 0;  // first of the edges that are being joined
  for (const auto& [edge, left] : edges) {
    if (!joined.empty() && edge - first <= maxDistance && left < first) {
      joined.back() = edge;
    } else {
      joined.push_back(first = edge);
    }
  }
  return joined;
}

}  // namespace word::modern
