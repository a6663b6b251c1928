#include "toolkit/network/http_server.h"

#include <algorithm>

#include "toolkit/network/escape.h"
#include "toolkit/network/http_text.h"
#include "toolkit/network/url.h"
#include "toolkit/report/console.h"
#include "toolkit/runtime/table.h"

namespace {

bool isOrdinaryFile(const btkFSEntry& file) {
  const plat::Disk& disk = btk_disk();
  struct stat info;
  return disk.stat(disk.existingPath(file.MB()).c_str(), &info) == 0 && S_ISREG(info.st_mode);
}

// Replaces escapes such as "%20" by their characters.
std::string unescaped(const std::string& name) {
  std::string result;
  for (const char* next = name.c_str(); *next;) {
    char bytes[4];
    int count;
    next += btk_unescape(next, bytes, &count);
    result.append(bytes, count);
  }
  return result;
}

// Returns whether a name in a request is safe. Names that would lead out of the server's folder or
// to another drive aren't.
bool isSafe(std::string_view name) {
  const bool isDrive = name.size() > 1 && name[1] == ':';
  return name != ".." && !isDrive && std::none_of(name.begin(), name.end(), [](unsigned char c) {
           return c < ' ' || c == '/' || c == '\\';
         });
}

// Removes the user and password from an address, so that messages don't show them.
std::string withoutUser(std::string_view uri) {
  const size_t start = uri.find("//");
  if (start == uri.npos) return std::string(uri);
  const std::string_view authority =
      uri.substr(start + 2, uri.find_first_of("/?#", start + 2) - start - 2);
  const size_t at = authority.rfind('@');
  if (at == authority.npos) return std::string(uri);
  return std::string(uri.substr(0, start + 2)).append(uri.substr(start + 2 + at + 1));
}

}  // namespace

btkHTTPStream::btkHTTPStream(std::unique_ptr<btkStreamSocket> socket, const btkFSEntry& root)
    : btkSocketStream(std::move(socket), btkAsciiSerializer::Instance()), root_(root) {}

bool btkHTTPStream::ReadRequest(const btkTimeVal& timeOut) {
  request.Clear();
  response.Clear();
  if (httpWaitForHead(*this, timeOut) && request.Read(*this)) return true;
  Resume();
  SendBadRequest();
  return false;
}

void btkHTTPStream::ProcessRequest() { request.method == "GET" ? ProcessGet() : SendBadRequest(); }

void btkHTTPStream::SendBadRequest() {
  response.InitBadRequest();
  sendResponse();
}

void btkHTTPStream::sendResponse() {
  response.Write(*this);
  Flush();
}

void btkHTTPStream::ProcessGet() {
  stdout_printf("GET request with mRequest.URI = %s\n", withoutUser(request.uri).c_str());
  // Some clients send a whole address instead of a path. Only a text without a slash at its start
  // can be one; a path may contain a colon, too.
  if (btkURL url; !request.uri.starts_with('/') && btk_url_parse(request.uri, &url)) {
    request.uri = url.path;
  }
  stdout_printf("mRequest.URI = %s\n", withoutUser(request.uri).c_str());

  std::string location;
  if (!find(request.uri)) {
    response.InitNotFound();
  } else if (GetRedirect(request.uri, &location)) {
    response.InitMovedTemporarily(location);
  } else if (!isOrdinaryFile(file_)) {  // reading from a pipe could block the server
    response.InitNotFound();
  } else {
    response.InitOK(file_.GetSize(), file_.GetTime());
  }
  sendResponse();
}

bool btkHTTPStream::find(const std::string& path) {
  btkFSString place = root_.Path();
  // What follows a '?' is meant for programs, which this server doesn't run.
  for (std::string_view rest = std::string_view(path).substr(0, path.find('?')); !rest.empty();) {
    const std::string name = unescaped(std::string(httpTakeUntil(&rest, '/')));
    if (!isSafe(name) || !place.AppendName(name.c_str())) return false;
  }
  file_ = btkFSEntryInfo(btkFSEntry(place));
  return file_.CanRead() && file_.Refresh();
}
