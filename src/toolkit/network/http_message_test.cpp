/*
 * Feeds texts to the message parser and checks what the writer produces, all through string
 * buffers and without a network. One helper reads a text into a message, the other turns a message
 * into text. Some tests reuse a message, which shows what a new read or Init call leaves of the
 * old contents.
 */
#include "toolkit/network/http_message.h"

#include <gtest/gtest.h>

#include <sstream>

namespace {

bool read(httpMessage& message, const std::string& text) {
  std::stringbuf buffer(text);
  btkIStream stream;
  stream.Attach(&buffer, btkAsciiSerializer::Instance());
  return message.Read(stream);
}

// Puts "nothing" before the output if writing fails. A result of exactly "nothing" therefore means
// that Write returned false and that no byte had gone out before.
std::string written(const httpMessage& message) {
  std::stringbuf buffer;
  btkOStream stream;
  stream.Attach(&buffer, btkAsciiSerializer::Instance());
  return message.Write(stream) ? buffer.str() : "nothing" + buffer.str();
}

TEST(HttpMessage, StartLines) {
  const struct {
    const char* text;
    int32_t status;  // 0: the text isn't a response
    // Null marks a head without its closing blank line: reading fails, but the status from the
    // first line stays in the response.
    const char* reason;
  } responses[] = {{"HTTP/1.1 404 Not Found\r\n\r\n", 404, "Not Found"},
                   {"HTTP/1.0 200\n\n", 200, ""},
                   {"HTTP/1.1 abc\r\n\r\n", 0, ""},
                   {"HTTP/1.1 -5 x\r\n\r\n", 0, ""},
                   {"HTTP/1.1 200 OK\r\n", 200, nullptr},
                   {"", 0, ""}};
  for (const auto& c : responses) {
    SCOPED_TRACE(c.text);
    httpResponse response;
    EXPECT_EQ(read(response, c.text), c.status != 0 && c.reason);
    EXPECT_EQ(response.status, c.status);
    if (c.reason && c.status) { EXPECT_EQ(response.reason, c.reason); }
  }
  httpRequest request;
  EXPECT_TRUE(read(request, "GET /a HTTP/1.1\r\n\r\n"));
  EXPECT_EQ(request.method + request.uri + request.version, "GET/aHTTP/1.1");
  EXPECT_FALSE(read(request, "GET /\r\n\r\n"));
}

TEST(HttpMessage, Headers) {
  httpResponse response;
  // The line that starts with a tab continues X-Note, which becomes "a\tb". The later Set-Cookie2
  // replaces the value 1 of cookie `a` by 2. Set-Cookie3 isn't taken as a cookie and ends up in
  // otherHeaders, where names are in lower case.
  ASSERT_TRUE(read(response,
                   "HTTP/1.1 401 No\r\nConnection: close\r\nContent-Length: 12abc\r\n"
                   "X-Note: a\r\n\tb\r\nX-Empty:\r\nLOCATION: //h:8080/x: \r\n"
                   "Set-Cookie: a=1\r\nSet-Cookie2: a=2; Path=/\r\nSet-Cookie3: c\r\n"
                   "WWW-Authenticate: basic Realm=\"Main Site\"\r\n\r\n"));
  int64_t length = 0;
  std::string location, realm;
  httpCookies cookies;
  EXPECT_TRUE(response.GetContentLength(&length) && response.GetLocation(&location) &&
              response.GetAuthRealm(&realm) && response.GetCookies(&cookies));
  EXPECT_EQ(length, 12);
  EXPECT_EQ(location, "//h:8080/x:");
  EXPECT_EQ(realm, "Main Site");
  EXPECT_EQ(cookies["a"].value, "2");
  std::string others;
  for (const auto& header : response.otherHeaders) others += header.name + "=" + header.value + ";";
  EXPECT_EQ(others, "x-note=a\tb;x-empty=;set-cookie3=c;");
  // This read fails in the headers, yet it has already dropped those of the first message.
  EXPECT_FALSE(read(response, "HTTP/1.1 200 OK\r\nno header\r\n\r\n"));
  EXPECT_FALSE(response.GetLocation(&location)) << "of the message before";
}

TEST(HttpMessage, Lengths) {
  const struct {
    const char* text;
    int64_t length;
  } cases[] = {{"abc", -1},  // -1: invalid
               {"-5", -1},
               {"+3", -1},
               {"", -1},
               {"12abc", 12},
               {"5000000000", 5000000000},
               {"99999999999999999999", INT64_MAX}};
  for (const auto& c : cases) {
    SCOPED_TRACE(c.text);
    httpResponse response;
    // A failed call has to leave this -1 alone, as the table expects -1 for invalid texts. A
    // number too large for 64 bits is no failure: it becomes INT64_MAX.
    int64_t length = -1;
    response.SetHeader("content-length", c.text);
    EXPECT_EQ(response.GetContentLength(&length), c.length >= 0);
    EXPECT_EQ(length, c.length);
  }
}

TEST(HttpMessage, WhatIsWrittenCanBeRead) {
  httpRequest request;
  request.InitPut("/a", 7, "host", 8080);
  // The password itself starts with a colon. The encoded text is "me::a:b", and reading splits it
  // at the first colon, so both parts come back unchanged.
  request.SetAuthorization({"me", ":a:b"});
  request.SetLastModified(btkTime{784111777});
  request.SetAdditionalHeader("X-Line: 1");
  request.otherHeaders.push_back({"X-Empty", ""});
  const std::string text = written(request);
  EXPECT_EQ(text,
            "PUT /a HTTP/1.0\r\nPragma: no-cache\r\n"
            "User-Agent: Mozilla/4.7 [en] (X11; U; SunOS 5.6 sun4u)\r\nHost: host:8080\r\n"
            "Authorization: Basic bWU6OmE6Yg==\r\nContent-Length: 7\r\nContent-Type: text/html\r\n"
            "Last-Modified: Sun, 06 Nov 1994 08:49:37 GMT\r\nX-Line: 1\r\nX-Empty: \r\n\r\n");
  httpRequest other;
  ASSERT_TRUE(read(other, text));
  httpCredentials credentials;
  btkTime time;
  EXPECT_TRUE(other.GetAuthorization(&credentials) && other.GetLastModified(&time));
  EXPECT_EQ(credentials.user + credentials.password, "me:a:b");
  EXPECT_EQ(time.seconds, 784111777);
  EXPECT_EQ(httpRequest(other).uri, "/a");
  // A copy keeps the uri but not the date, although `other` has just returned it.
  EXPECT_FALSE(httpRequest(other).GetLastModified(&time));
}

// A blank in the path would add a part to the request line, and a line break in a path or header
// would begin a new line.
TEST(HttpMessage, NothingThatWouldEndALineIsWritten) {
  const struct {
    const char* name;
    const char* path;
    const char* header;
  } cases[] = {{"second request", "/ HTTP/1.0\r\n\r\nGET /secret", "v"},
               {"blank", "/a b", "v"},
               {"second header", "/", "v\r\nX-Admin: 1"}};
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    httpRequest request;
    request.InitGet(c.path, "host", 80);
    request.otherHeaders.push_back({"X-Note", c.header});
    EXPECT_EQ(written(request), "nothing");
  }
}

TEST(HttpMessage, Answers) {
  httpResponse response;
  response.SetLocation("/old");
  response.InitNotFound();
  btkTime date;
  // The expected text needs the date that InitNotFound set. The location from before must not
  // appear in it.
  ASSERT_TRUE(response.GetDate(&date));
  EXPECT_EQ(written(response), "HTTP/1.1 404 Object Not Found\r\nDate: " + httpDateText(date) +
                                   "\r\nServer: ZOK Web Server\r\n\r\n");
  const struct {
    int32_t status;
    const char* reason;
  } cases[] = {{401, "Unauthorized"}, {400, "IncorrectRequest"}, {207, ""}};
  // One response goes through all cases, so 207, which has no text here, must also clear the
  // reason of the 400 before it.
  for (const auto& c : cases) {
    response.InitStatus(c.status);
    EXPECT_EQ(response.reason, c.reason);
    EXPECT_EQ(response.status, c.status);
  }
}

TEST(HttpMessage, DatesAreInGmt) {
  // Each spelling gives the same moment: the year 94 means 1994, and a missing zone is read as
  // GMT.
  for (const char* text : {"Sun, 06 Nov 1994 08:49:37 GMT", "Sunday, 06-Nov-94 08:49:37 GMT",
                           "Sun, 06-Nov-1994 08:49:37 GMT", "Sun, 06 Nov 1994 08:49:37"}) {
    SCOPED_TRACE(text);
    btkTime time;
    EXPECT_TRUE(httpParseDate(text, &time));
    EXPECT_EQ(time.seconds, 784111777);
  }
  btkTime time{5};
  EXPECT_FALSE(httpParseDate("tomorrow", &time));
  EXPECT_EQ(time.seconds, 5);
}

}  // namespace
