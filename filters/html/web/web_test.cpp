/*
 * Tests how addresses are resolved and identified, which documents the queue takes and in which
 * order, and what the client sends and returns. The queue tests need no network, because they mark
 * documents as retrieved themselves. The client tests run against TestServer objects, which serve
 * prepared responses and record the requests, so that a test can check both sides of a transfer.
 */
#include <gmock/gmock.h>

#include "filters/html/web/testing/test_server.h"
#include "filters/html/web/url_manager.h"
#include "filters/html/web/web_client.h"

namespace html {
namespace {

using namespace std::string_view_literals;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::Not;

Url At(const std::string& text) {
  return Url::Parse(text).value();
}

TEST(Url, ResolvesAndNormalizesReferences) {
  // Each reference is resolved against the base address in the loop, and "none" means that it is
  // refused. Going up three levels from /b/c/ stops at the root, so "../../../g" gives /g. "%zz"
  // isn't a valid escape, so its percent sign becomes %25. Port 0443 is dropped because it is the
  // default for https. The encoded line break in the ftp user name is refused, because a line
  // break ends an ftp command.
  const std::pair<std::string, std::string> cases[] = {
      {"g", "http://a/b/c/g"},
      {"", "http://a/b/c/d;p?q"},
      {"#s", "http://a/b/c/d;p?q#s"},
      {"?y", "http://a/b/c/d;p?y"},
      {".", "http://a/b/c/"},
      {"..", "http://a/b/"},
      {"../../../g", "http://a/g"},
      {"/./g/.", "http://a/g/"},
      {"g;x=1/../y//z?a/../b", "http://a/b/c/y//z?a/../b"},
      {"..g", "http://a/b/c/..g"},
      {"//G", "http://g/"},
      {" my\n file\\x \t", "http://a/b/c/my%20file/x"},
      {"HTTPS://u:p@H:0443/%7e%2f%zz\xC3\xA9/%2E", "https://u@h/~%2F%25zz%C3%A9/"},
      {"http://[::1]:81", "http://[::1]:81/"},
      {"file://localhost/a%28//b", "file:///a(/b"},
      {"javascript:go('a b/../?#')", "javascript:go('a b/../?#')"},
      {"mailto:x@y", "mailto:x@y"},
      {"sftp://u:p@h/a", "sftp://u@h/a"},
      {"http://h:port/", "none"},
      {"http:g", "none"},
      {"ftp://a%0D%0ADELE%20x:p@h/", "none"},
      {std::string(5000, 'x'), "http://a/b/c/" + std::string(5000, 'x')},
  };
  for (const auto& [reference, expected] : cases) {
    const std::optional<Url> resolved = At("http://a:80/b/c/d;p?q#f").Resolve(reference);
    EXPECT_EQ(resolved ? resolved->Text() : "none", expected) << reference;
  }
  const std::string path = "/a b/100%/#?\xFF.html";
  EXPECT_EQ(At(Url::FromFilePath(path).Text()).GetLocalPath(), path);
  // The joined text is empty only if both paths are: neither an address on another host nor one
  // with a zero byte has a local path.
  EXPECT_EQ(At("file://other/a").GetLocalPath() + At("file:///a%00b").GetLocalPath(), "");
}

TEST(Url, ReadsDataInAddresses) {
  // Only the first comma ends the header, so later ones belong to the data. In base64 data, spaces
  // and line breaks are skipped and missing padding is accepted, but a foreign character such as
  // "*" makes the whole address fail.
  const std::pair<const char*, std::optional<std::string>> cases[] = {
      {"data:image/gif;base64,R0lG\n ODlh", "GIF89a"},
      {"DATA:image/gif;charset=x;BASE64,R0lGODk%3D", "GIF89"},
      {"data:;base64,R0lGOA", "GIF8"},
      {"data:text/plain,a%20b?c,d", "a b?c,d"},
      {"data:image/png;base64,R0l*", std::nullopt},
      {"data:image/png;base64", std::nullopt},
      {"http://h/,a", std::nullopt},
  };
  for (const auto& [address, data] : cases) EXPECT_EQ(ReadDataUrl(At(address)), data) << address;
}

TEST(UrlManager, AppliesLimitsOnlyToNewDocuments) {
  // Each case starts with /a/bc/x.htm at level 0 and then adds one address at level 1. In the
  // second case the limits leave no room, but the address is the same document in another spelling
  // (%78 is "x"), so AddUrl still returns it. With excludesParents, /a/b is outside, because the
  // folder is /a/bc/ and a common beginning isn't enough.
  const struct {
    QueueLimits limits;
    std::string address;
    bool isTaken;
  } cases[] = {
      {{.levelsDeep = 0}, "http://h/a/bc/y.htm", false},
      {{.levelsDeep = 0, .maxDocs = 1}, "HTTP://me@H:80/a/./bc/%78.htm#z", true},
      {{.levelsDeep = 1, .maxDocs = 1}, "http://h/a/bc/y.htm", false},
      {{.levelsDeep = 1}, "https://h:8/", true},
      {{.levelsDeep = 1}, "http://other/", false},
      {{.levelsDeep = 1, .anyHost = true}, "http://other/", true},
      {{.levelsDeep = 1, .anyHost = true}, "mailto:a@h", false},
      {{.levelsDeep = 1, .excludesParents = true}, "http://h/x.htm", false},
      {{.levelsDeep = 1, .excludesParents = true}, "http://h/a/b", false},
      {{.levelsDeep = 1, .excludesParents = true}, "http://h/a/bc/y.htm", true},
      {{.levelsDeep = 1, .excludesSiblings = true}, "http://h/a/bc/", false},
      {{.levelsDeep = 1, .excludesSiblings = true}, "http://h/a/bc/d/y.htm", true},
  };
  for (const auto& [limits, address, isTaken] : cases) {
    CUrlManager urls(limits);
    urls.AddUrl(At("http://h/a/bc/x.htm"), 0);
    EXPECT_EQ(urls.AddUrl(At(address), 1) != nullptr, isTaken) << address;
  }
}

TEST(UrlManager, HandlesOrderSkippedDocumentsAndRedirects) {
  // In each run, /s adds /a and /b, and /a adds /c. The first two runs take the documents in the
  // order in which they were added. The last one takes the newest first: /b, then /a, and /c only
  // after /a has added it.
  for (const auto& [traversal, expected] : {std::pair{0, "/s/a/b/c"}, {1, "/s/a/b/c"}, {2, "/s/b/a/c"}}) {
    CUrlManager urls({.levelsDeep = 9, .traversal = traversal});
    urls.AddUrl(At("http://h/s"), 0);
    std::string order;
    const auto next = [&] {
      while (CUrl* asked = urls.TakeNextToRetrieve()) urls.MarkRetrieved(*asked, asked->address);
      urls.TakeNextToScan();
      return urls.NextDocument();
    };
    while (CUrl* document = next()) {
      order += document->address.path;
      if (order == "/s") urls.AddUrl(At("http://h/a"), 1), urls.AddUrl(At("http://h/b"), 1);
      if (order.ends_with("/a")) urls.AddUrl(At("http://h/c"), 2);
      urls.DocumentDone(*document);
    }
    EXPECT_EQ(order, expected);
  }
  // The start page and the missing page fill both places. Skipping the missing page frees one, but
  // its entry remains, so adding it again returns the same pointer.
  CUrlManager urls({.levelsDeep = 1, .maxDocs = 2});
  CUrl* start = urls.AddUrl(At("http://h/"), 0);
  EXPECT_EQ(urls.MarkRetrieved(*start, At("https://www.h/")).document, start);
  EXPECT_EQ(urls.AddUrl(At("https://www.h"), 1), start);
  CUrl* missing = urls.AddUrl(At("https://www.h/missing"), 1);
  EXPECT_FALSE(urls.AddUrl(At("https://h/a"), 1) || urls.AddUrl(At("https://h/b"), 1));
  urls.DocumentSkip(*missing);
  EXPECT_EQ(urls.AddUrl(missing->address, 1), missing);
  EXPECT_TRUE(urls.AddUrl(At("https://h/a"), 1));
  // Both /a and /b were refused, but /a was added later, so only /b was left out.
  EXPECT_EQ(urls.DocumentsLeftOut(), 1);
}

TEST(UrlManager, KeepsIdsWhenFolderMoves) {
  const Url one = Url::FromFilePath("/a/project"), other = Url::FromFilePath("/elsewhere");
  // The id depends on the path below the given folder, so a page keeps its id when the whole
  // project moves.
  const std::string id =
      MakeDocumentId(Url::FromFilePath("/a/project/pages/My page, the very first.html"), one);
  EXPECT_EQ(id, "Mypagetheveryfirst.-01ea0c1da7ad9d87");
  EXPECT_EQ(MakeDocumentId(Url::FromFilePath("/elsewhere/pages/My page, the very first.html"), other), id);
  EXPECT_NE(MakeDocumentId(Url::FromFilePath("/elsewhere/My page, the very first.html"), other), id);
  // For web addresses, the folder, the credentials and the fragment have no influence.
  EXPECT_EQ(MakeDocumentId(At("http://me:secret@h/a?b=1#c"), one),
            MakeDocumentId(At("HTTP://h/a?b=1"), other));
}

Response Get(const GrabberSettings& settings, const std::string& address) {
  return WebClient(settings).GetUrl(
      At(address), [](auto, auto&) {}, [](auto, auto) { return true; });
}

TEST(Grabber, UsesProxyExceptForBypassedHosts) {
  TestServer proxy, server;
  proxy.Serve("http://far.invalid/", "a");
  server.Serve("/", "b");
  GrabberSettings settings{{.http = {"127.0.0.1", static_cast<uint16_t>(proxy.GetPort())}}};
  // Names under .invalid don't exist, so only the proxy can have answered.
  EXPECT_EQ(Get(settings, "http://far.invalid/").failure, Response::kNone);
  // The proxy has no page for this address. The 404 shows that the request went there and not to
  // the server.
  EXPECT_EQ(Get(settings, server.GetAddress("/")).status, 404);
  settings.proxies.bypass = "other; 127.*";
  EXPECT_EQ(Get(settings, server.GetAddress("/")).status, 200);
  settings.proxies.bypass.clear();
  settings.proxies.noLocal = true;
  EXPECT_EQ(Get(settings, server.GetAddress("/")).status, 200);
}

TEST(Grabber, DecompressesResponsesAndKeepsCookiesForOneRequest) {
  constexpr std::string_view kPacked =
      "\037\213\010\000\000\000\000\000\002\003\355\303\061\015\000\000\010\003\060\053\130\343\346\230\377\157\102\150\223\146\157\242\252\252\252\252\252\252\252\317\027\207\050\034\302\100\037\000\000"sv;  // 2000 times "oak "
  TestServer server;
  server.Serve("/packed", std::string(kPacked), "text/html\r\nContent-Encoding: gzip");
  server.Redirect("/", "/packed\r\nSet-Cookie: id=1");
  WebClient grabber({});
  std::string text;
  const auto get = [&](const std::string& path) {
    return grabber.GetUrl(
        At(server.GetAddress(path)), [](auto, auto&) {},
        [&](auto bytes, auto) { return text += bytes, true; });
  };
  EXPECT_EQ(get("/").failure, Response::kNone);
  EXPECT_EQ(text.size(), 8000);
  get("/packed");
  // The redirect makes the client return the cookie to /packed. The second call of the same client
  // starts without it, because cookies last only for one chain of redirects.
  EXPECT_THAT(server.TakeRequests(),
              ElementsAre(Not(HasSubstr("Cookie")), HasSubstr("Cookie: id=1"), Not(HasSubstr("Cookie"))));
}

TEST(Grabber, LimitsSizeOfDecompressedResponses) {
  constexpr std::string_view kZeros =  // ten million bytes, compressed twice
      "\037\213\010\000\000\000\000\000\002\003\355\330\275\011\302\100\000\200\321\113\242\020\054\164\004\335\103\010\126\301\322\306\041\154\134\301\003\113\101\254\304\005\122\073\203\265\003\210\205\033\210\033\370\167\153\034\357\125\337\014\337\170\127\207\244\254\236\227\242\370\107\074\174\316\257\172\020\000\000\000\200\314\305\373\266\112\063\040\114\276\267\166\261\004\000\000\000\162\267\032\015\347\351\005\364\336\233\307\176\326\167\107\000\162\263\056\257\335\264\211\307\123\370\001\153\311\107\034\026\046\000\000"sv;
  TestServer server;
  server.Serve("/", std::string(kZeros), "text/html\r\nContent-Encoding: gzip, gzip");
  for (const uint64_t most : {1'000'000, 20'000'000}) {
    size_t largest = 0;
    const Response answer =
        WebClient({.maxBufferedBytes = most})
            .GetUrl(
                At(server.GetAddress("/")), [](auto, auto&) {},
                [&](auto bytes, auto) { return largest = std::max(largest, bytes.size()), true; });
    // The limit applies to the decompressed size. A piece that would exceed it isn't handed over,
    // so the largest one stays within the limit even if the transfer is canceled.
    EXPECT_EQ(answer.failure, most < 10'000'000 ? Response::kCanceled : Response::kNone);
    EXPECT_LE(largest, most);
  }
}

TEST(Grabber, TimesOutAndSendsPasswordOnlyToItsServer) {
  TestServer server, other;
  server.ServeStalled("/slow");
  EXPECT_EQ(Get({.timeout = 100}, server.GetAddress("/slow")).failure, Response::kTimeout);

  other.Redirect("/", other.GetAddress("/next"));
  other.Redirect("/next", server.GetAddress("/"));
  // 7 is the length of the scheme with its slashes, so the credentials go directly before the
  // host.
  EXPECT_EQ(Get({}, other.GetAddress("/").insert(7, "u:p@")).address.Text(), server.GetAddress("/"));
  EXPECT_THAT(other.TakeRequests(), ElementsAre(HasSubstr("Authorization"), HasSubstr("Authorization")));
  EXPECT_THAT(server.TakeRequests(), testing::Each(Not(HasSubstr("Authorization"))));
}

}  // namespace
}  // namespace html
