// The query map, which shows the terms and operators of a query with their hits. These functions read it from
// the engine, translate its texts, and calculate their positions on the screen.
#pragma once

#include <functional>
#include <string>
#include <vector>

#include "controls/queries.h"
#include "query/conversion/query_plugin_loader.h"

namespace controls {

struct MapNode {
  uint32_t kind;  // a QUERYMAP_ constant
  // The number of operands of an operator. The list is in postfix order, so the operands precede the
  // operator.
  uint32_t childCount;
  std::string text;
  uint32_t hits = QUERYMAP_NOT_COUNTED;
};
using MapNodes = std::vector<MapNode>;

// Returns the map with the texts that the engine uses. While a search is running, this is the map of the
// query that is being searched, not of the binder's previous query. Throws if the engine fails.
MapNodes ReadQueryMap(tagTAVBINDER* binder);

// Returns the message about an error that the engine found in the query, or an empty string.
std::string FindQueryError(const MapNodes& nodes);

// Returns a message about what is wrong with the binder's query: the error that the engine found, or, if
// there are no hits, the first name that doesn't exist in the infobase. Returns an empty string if there is
// neither.
std::string FindQueryFault(tagTAVBINDER* binder);

// Replaces the engine's texts with texts for the user. The first function uses those of this library, and the
// second one those of a query component.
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
