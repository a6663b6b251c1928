/*
 * Feeds headers to the cookie parser and compares the result as text, then checks when cookies
 * expire, which hosts and paths they belong to, and how a set of them is written back. Three of
 * the tests are tables in which a row holds an input and its expected outcome, so a new case needs
 * just one more row.
 */
#include "toolkit/network/cookie.h"

#include <gtest/gtest.h>

namespace {

// Returns "name=value" and the attributes of each cookie in the header.
std::string parsed(const std::string& header) {
  httpCookies cookies;
  if (!httpParseSetCookie(header, &cookies, false)) return "none";
  std::string text;
  // Attributes are printed in this fixed order, whatever their order in the header, so a comment
  // that came before the domain appears after it.
  for (const auto& [name, cookie] : cookies) {
    text += name + "=" + cookie.value;
    if (cookie.path) text += " path " + *cookie.path;
    if (cookie.domain) text += " domain " + *cookie.domain;
    if (cookie.comment) text += " comment " + *cookie.comment;
    if (cookie.commentURL) text += " url " + *cookie.commentURL;
    if (cookie.secure) text += " secure";
    if (cookie.expires) text += " expires";
    text += ";";
  }
  return text;
}

TEST(Cookies, AreParsed) {
  // A path at the end counts for both a and b, but one between them only for a. A carriage return
  // spoils the whole header, a word alone is its own value, and a date in the year 9999 leaves no
  // expiry.
  const struct {
    const char* header;
    const char* found;
  } cases[] = {
      {"SID=31d4; Path=/; Domain=.d.e", "SID=31d4 path / domain .d.e;"},
      {"a=1; b=2; path=/p", "a=1 path /p;b=2 path /p;"},
      {"a=1; path=/p; b=2", "a=1 path /p;b=2;"},
      {"a=1;secure", "a=1 secure;"},
      {"a=1\r2; path=/", "none"},
      {"a=x=y; HttpOnly; SameSite=Lax", "a=x=y;"},
      {"a=1; CommentURL=x", "a=1 url x;"},
      {"a=1; comment=the port; domain=.pathfinder.com",
       "a=1 domain .pathfinder.com comment the port;"},
      {"a=1; Expires=Fri, 31 Dec 9999 23:59:59 GMT", "a=1;"},
      {"a=1; Expires=Sun, 06-Nov-1994 08:49:37 GMT", "a=1 expires;"},
      {"flag", "flag=flag;"},
      {" ; ", "none"},
  };
  for (const auto& c : cases) EXPECT_EQ(parsed(c.header), c.found) << c.header;
}

TEST(Cookies, AnAgeCountsBeforeADate) {
  // The date lies in the past, so a cookie that is still valid shows that the age won, in either
  // order. A huge age must not overflow into the past, and one that isn't a number has no effect.
  const struct {
    const char* attributes;
    bool hasExpired;
  } cases[] = {{"Max-Age=60; Expires=Sun, 06 Nov 1994 08:49:37 GMT", false},
               {"Expires=Sun, 06 Nov 1994 08:49:37 GMT; Max-Age=60", false},
               {"Max-Age=99999999999999999999", false},
               {"Max-Age=0", true},
               {"Max-Age=-1", true},
               {"Max-Age=soon", false}};
  for (const auto& c : cases) {
    httpCookies cookies;
    httpParseSetCookie(std::string("a=1; ") + c.attributes, &cookies, false);
    btkTime now;
    EXPECT_EQ(cookies["a"].HasExpired(*btk_time_now(&now)), c.hasExpired) << c.attributes;
  }
}

TEST(Cookies, BelongToHostsAndPaths) {
  // The domain ".d.e" covers x.d.e but not d.e itself, and without its leading dot it doesn't
  // cover x.d.e either. Paths are compared as plain prefixes, so /docs also matches /docsx.
  const struct {
    const char *domain, *host, *path;
    bool matches;
  } cases[] = {{".d.e", "x.d.e", "/docs/a", true},  {".d.e", "x.d.e", "/docsx", true},
               {".d.e", "x.d.e", "/doc", false},    {".d.e", "d.e", "/docs", false},
               {".d.e", "x.d.e.f", "/docs", false}, {".e", "d.e", "/docs", false},
               {"d.e", "x.d.e", "/docs", false}};
  for (const auto& c : cases) {
    httpCookie cookie;
    cookie.domain = c.domain;
    EXPECT_FALSE(cookie.Matches(c.host, c.path)) << "without a path";
    cookie.path = "/docs";
    EXPECT_EQ(cookie.Matches(c.host, c.path), c.matches) << c.domain << c.host << c.path;
  }
}

TEST(Cookies, AreWrittenByTheDepthOfTheirPaths) {
  httpCookies cookies;
  EXPECT_EQ(httpCookieText(cookies), "");
  httpParseSetCookie("a=1; Path=/x", &cookies, false);
  httpParseSetCookie("b=2", &cookies, false);
  // The cookie without a path comes before the one for /x, though it was parsed later.
  EXPECT_EQ(httpCookieText(cookies), "b=2;a=1;$Path=/x;");
  cookies.erase("b");
  httpParseSetCookie("c=3; Path=/; Version=1", &cookies, true);
  EXPECT_EQ(httpCookieText(cookies), "c=3;$Version=1;$Path=/;a=1;$Path=/x;");
  EXPECT_EQ(cookies["c"].ToString(), "Name : c\nValue : 3\nPath   : /\nVersion : 1\n\n");
}

TEST(Cookies, AHeaderFullOfThemIsBounded) {
  std::string header;
  for (int i = 0; i < 10000; i++) header += std::to_string(i) + ";";
  httpCookies cookies;
  // Of the 10000 names only 100 are kept, yet parsing still succeeds.
  EXPECT_TRUE(httpParseSetCookie(header + "path=/" + std::string(10000, 'x'), &cookies, false));
  EXPECT_EQ(cookies.size(), 100u);
}

}  // namespace
