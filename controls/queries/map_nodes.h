// The map of a query, from the engine's nodes to their places on the screen.
#pragma once

#include <functional>
#include <string>
#include <vector>

#include "controls/queries.h"
#include "query/binding/binding.h"

namespace controls {

struct MapNode {
  uint32_t kind;        // QUERYMAP_
  uint32_t childCount;  // of an operator: so many of the nodes before it, each with its own
  std::string text;
  uint32_t hits = QUERYMAP_NOT_COUNTED;
};
using MapNodes = std::vector<MapNode>;

// As the engine names them; while a query runs, its own. Failures are thrown.
MapNodes ReadMap(tagTAVBINDER* binder);

// What is wrong with an answered query: the engine's message, or else the first name that the infobase does
// not have, when nothing was found. Empty when neither is so.
std::string FindFault(tagTAVBINDER* binder);

// With texts for the user: the library's own, or those of a component that makes maps.
MapNodes LabelMap(const MapNodes& nodes, bool isOlderInfobase);
MapNodes LabelMap(const MapNodes& nodes, const query::QueryComponentBinding& component,
                  const char* serverText);

struct MapLayout {
  struct Text {
    ZPOINT position;
    std::string text;
    bool isMessage;
  };
  std::vector<Text> texts;
  std::vector<std::pair<ZPOINT, ZPOINT>> lines;
  ZSIZE size;
};

MapLayout LayOutMap(const MapNodes& nodes, int32_t lineHeight,
                    const std::function<int32_t(std::string_view)>& measureWidth);

}  // namespace controls
