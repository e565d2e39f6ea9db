/*
 * Passes the tokens of copied text on to another sink and rewrites the queries in links and notes
 * on the way. The two public functions only choose how a query is changed, and `Send` does the
 * rest, calling itself for links inside the content of a link. A changed link is passed on as the
 * address of a local record, which is valid only until the sink returns.
 */
#include "controls/document/clipboard/copied_link_queries.h"

#include "common/link_data.h"
#include "controls/document/clipboard/copied_style_and_field_types.h"
#include "controls/document/editor/record_serialization.h"
#include "query/conversion/field_references_in_stored_queries.h"

namespace document {
namespace {

using common::LinkData;
using common::LinkType;
using Change = std::function<std::string(const std::string& query)>;

bool HasQuery(const Link& link) {
  const LinkType type = common::FindLinkType(link.type);
  return type == LinkType::kQuery || type == LinkType::kEndNote;
}

// Returns whether the text of a note or link may itself contain links with queries. Otherwise, the text
// doesn't have to be parsed.
bool MayHoldQuery(const std::string& content) {
  // Searches the raw bytes, so a type name in ordinary text also counts. The content is then
  // parsed and stored again without any query being changed.
  const auto holds = [&](LinkType type) {
    return content.find(common::GetLinkTypeName(type)) != std::string::npos;
  };
  return holds(LinkType::kQuery) || holds(LinkType::kEndNote);
}

void Send(const Change& change, TokenSink& sink, uint32_t token, uintptr_t a, uintptr_t b) {
  // If `a` is zero, there is no link record to read.
  if ((token != TXR_LINK && token != TXR_NOTE) || !a) return void(sink.Send(token, a, b));
  Link link = Link::FromApiStruct(LinkFromTokenValue(a));
  const bool holdsQuery = MayHoldQuery(link.content);
  if (!HasQuery(link) && !holdsQuery) return void(sink.Send(token, a, b));
  // A link without its own query gets here if only its content holds one. If its data can't be
  // read or written again, the old data stays.
  if (std::optional<LinkData> data =
          HasQuery(link) ? common::ReadLinkData(link.ToApiStruct()) : std::nullopt) {
    data->query = change(data->query);
    if (const auto bytes = common::WriteLinkData(*data)) link.data.assign(bytes->begin(), bytes->end());
  }
  if (holdsQuery) {
    link.content = GetStoredBytes([&](TokenSink& out) {
      auto inner = [&](uint32_t token, uintptr_t a, uintptr_t b) {
        Send(change, out, token, a, b);
        // Reports a refusal by the outer sink, so that parsing of the content can stop.
        return !out.IsRefused();
      };
      TokenSink changed(inner);
      SendStoredBytes(link.content, changed);
    });
  }
  const tagTAVLINKA record = link.ToApiStruct();
  sink.Send(token, reinterpret_cast<uintptr_t>(&record), b);
}

}  // namespace

void SendWithItemNames(tagTAV* source, TokenSink& sink, uint32_t token, uintptr_t a, uintptr_t b) {
  const auto change = [source](const std::string& query) { return query::UpdateItemNames(source, query); };
  Send(change, sink, token, a, b);
}

void SendWithItemIds(tagTAV* target, bool isFromTarget, TokenSink& sink, uint32_t token, uintptr_t a,
                     uintptr_t b) {
  // If a field was copied as Author and then renamed to Writer, the first step puts Writer into
  // the query, so that AddItemIds looks for a name that exists.
  const auto change = [=](const std::string& query) {
    return query::AddItemIds(target, isFromTarget ? query::UpdateItemNames(target, query) : query);
  };
  Send(change, sink, token, a, b);
}

}  // namespace document
