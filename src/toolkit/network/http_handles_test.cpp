/*
 * Runs the handle calls against scripted servers: one test reads a body line by line, the other
 * waits for the first answers among three open requests. As lists don't own their handles, the
 * second test frees the list and then closes every handle itself.
 */
#include "toolkit/network/http_handles.h"

#include <set>

#include "toolkit/network/http_test_server.h"

namespace {

const std::string kOk = "HTTP/1.0 200 OK\r\n\r\n";

TEST(HttpHandles, ReadLines) {
  ScriptedServer server({kOk + "first\n\n0123456789\nlast", "HTTP/1.0 404 No\r\n\r\n"});
  btkIHTTPStream* page = btk_http_get(server.url.c_str());
  ASSERT_TRUE(page);
  const struct {
    const char* text;
    // The length counts the terminating zero, so "first" gives 6. Of the ten digits, seven and the
    // zero fit into 8 bytes; the other three are dropped.
    size_t length;
  } lines[] = {{"first", 6}, {"", 1}, {"0123456", 8}, {"last", 5}};
  char line[8];
  size_t length;
  for (const auto& expected : lines) {
    ASSERT_TRUE(btk_http_read_line(page, line, sizeof(line), &length));
    EXPECT_STREQ(line, expected.text);
    EXPECT_EQ(length, expected.length);
  }
  EXPECT_FALSE(btk_http_read_line(page, line, sizeof(line), &length));
  EXPECT_EQ(length, 0u);
  btk_http_close(page);
  EXPECT_FALSE(btk_http_get(server.url.c_str()));
  EXPECT_FALSE(btk_http_open("https://localhost/"));
}

TEST(HttpHandles, TheFirstAnswerOfSeveral) {
  // This head never gets its blank line and the connection stays open, so the request is still
  // pending at the end.
  ScriptedServer silent({"HTTP/1.0 200 "}, false);
  ScriptedServer missing({"HTTP/1.0 404 No\r\n\r\n"}, false);
  ScriptedServer moving({"HTTP/1.0 302 Found\r\nLocation: SELF/b\r\n\r\n",
                         "HTTP/1.0 200 OK\r\nContent-Length: 1\r\n\r\nb"},
                        false);
  btk_httpstream_list* list = nullptr;
  std::vector<btkIHTTPStream*> handles;
  for (const ScriptedServer* server : {&silent, &missing, &moving}) {
    handles.push_back(btk_http_open(server->url.c_str()));
    ASSERT_TRUE(handles.back());
    list = btk_http_list_add(list, handles.back());
  }
  btkIHTTPStream* found[2] = {};
  int32_t results = 0;
  for (btkIHTTPStream*& handle : found) results += btk_http_list_wait(list, &handle, 5);
  // Either answer may come first, so the results are added: -2 + 0. Two time-outs would give -2 as
  // well; comparing the handles tells these cases apart.
  EXPECT_EQ(results, BTK_HTTP_OTHER_STATUS + BTK_HTTP_OK);
  ASSERT_EQ(std::set(found, found + 2), std::set({handles[1], handles[2]}));
  EXPECT_EQ(readAll(*handles[2]), "b");
  btkIHTTPStream* none = nullptr;
  EXPECT_EQ(btk_http_list_wait(list, &none, 0), BTK_HTTP_TIMED_OUT);
  EXPECT_EQ(btk_http_wait(handles[0], 0), BTK_HTTP_TIMED_OUT);
  btk_http_list_free(list);
  for (btkIHTTPStream* handle : handles) btk_http_close(handle);
}

}  // namespace
