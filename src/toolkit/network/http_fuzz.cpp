// Fuzzing of messages, cookies, addresses and headers of multipart bodies (foundation/fuzz/fuzz.h).
#include "toolkit/fuzz.h"

#include <sstream>

#include "toolkit/network/http_message.h"
#include "toolkit/network/multipart_body.h"
#include "toolkit/network/url.h"

namespace {

using fuzz::check;

// Reads a message from the bytes. If that works and the message can be written, checks that it can
// be read again.
template <class Message>
void readMessage(const std::string& bytes) {
  std::stringbuf from(bytes), to;
  btkIStream input;
  input.Attach(&from, btkAsciiSerializer::Instance());
  btkOStream output;
  output.Attach(&to, btkAsciiSerializer::Instance());
  Message message, again;
  if (!message.Read(input) || !message.Write(output)) return;
  input.Attach(&to, btkAsciiSerializer::Instance());
  check(again.Read(input), "a written message is read");
  check(again.otherHeaders.size() >= message.otherHeaders.size(), "with all its headers");
}

void readCookies(const std::string& bytes) {
  httpCookies cookies;
  const bool isAny = httpParseSetCookie(bytes, &cookies, bytes.size() % 2);
  check(isAny == !cookies.empty(), "cookies are found or not");
  httpCookieText(cookies);
  for (const auto& [name, cookie] : cookies) {
    cookie.Matches("x.d.e", "/docs");
    cookie.ToString();
  }
}

void splitAddress(const std::string& bytes) {
  btkURL url, again;
  if (!btk_url_split(bytes, &url)) return;
  const std::string made = btk_url_make(url);
  check(btk_url_split(made, &again), "a made address is one");
  check(again.host == url.host && again.path == url.path && again.user == url.user, "the same one");
  check(btk_url_is_under(made, made) != url.scheme.empty(), "it lies under itself");
}

void readHeaders(const std::string& bytes) {
  btkMPHeaders headers, again;
  std::stringbuf buffer(bytes);
  btkIStream stream;
  stream.Attach(&buffer, btkAsciiSerializer::Instance());
  headers.Read(stream);
  headers.ParseLine(bytes);
  std::stringbuf written(headers.ToString() + "\r\n");
  stream.Attach(&written, btkAsciiSerializer::Instance());
  again.Read(stream);
  check(again.Count() <= headers.Count(), "no header is added");
}

std::vector<fuzz::Reader> makeReaders() {
  const std::string headers =
      "Date: Sun, 06 Nov 1994 08:49:37 GMT\r\nContent-Length: 12\r\nX-Note: a\r\n\tb\r\nX:\r\n";
  return {
      {"requests",
       readMessage<httpRequest>,
       {"GET /a?b HTTP/1.1\r\nHost: h:80\r\nAuthorization: Basic bWU6OmE6Yg==\r\n" + headers +
            "\r\n",
        "PUT http://h/ HTTP/1.0\n\n"}},
      {"responses",
       readMessage<httpResponse>,
       {"HTTP/1.1 401 No way\r\nWWW-Authenticate: Basic realm=\"Main\"\r\n"
        "Set-Cookie: a=1; Path=/; b=2\r\nLocation: //h:80/x\r\n" +
            headers + "\r\n",
        "HTTP/1.0 200\r\n\r\n"}},
      {"cookies",
       readCookies,
       {"SID=31d4; Path=/; Domain=.d.e; Secure; Max-Age=60; Version=1; b=2",
        "a=1; Expires=Sunday, 06-Nov-94 08:49:37 GMT; Port=\"80\"; Comment=x; flag"}},
      {"addresses",
       splitAddress,
       {"http://me:secret@host:8080/a//b/?x=1#y", "https://[::1]:443/x", "//10.0.0.1/"}},
      {"headers of parts",
       readHeaders,
       {"Content-Type: multipart/form-data; boundary=\"xyz\"; charset=utf-8\r\n folded=\"a\"\r\n"
        "Content-Disposition: form-data; name; size=3\r\n\r\n"}},
  };
}

}  // namespace

int main(int argc, char** argv) { return fuzz::run(argc, argv, makeReaders); }
