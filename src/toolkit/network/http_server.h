// The server's side of one HTTP exchange: reads a request and answers it.
//
//   btkServe Server::ProcessRequest(btkSocketStream& client) {
//     btkHTTPStream http(client.Detach(), "/srv/pages");
//     if (http.ReadRequest()) http.ProcessRequest();
//     return btkServe::Done;
//   }
//
// The answer to a GET tells about a file below the root, but doesn't hold it: who serves files writes it after the head.
#pragma once

#include "toolkit/network/http_message.h"
#include "toolkit/network/socket_stream.h"
#include "toolkit/paths/entry.h"

class btkHTTPStream : public btkSocketStream {
 public:
  explicit btkHTTPStream(std::unique_ptr<btkStreamSocket> socket, const btkFSEntry& root = ".");
  ~btkHTTPStream() override { Close(); }

  // False when that was no request, which the client has been told.
  bool ReadRequest(const btkTimeVal& timeOut = btkTimeVal(10, 0));
  void ProcessRequest();  // anything but GET is a bad request, too
  void SendBadRequest();

  const btkFSEntryInfo& File() const { return file_; }  // of a GET that was answered with 200

  httpRequest request;
  httpResponse response;

 protected:
  // Whether a file that is there is answered by another address.
  virtual bool GetRedirect(const std::string& /*path*/, std::string* /*location*/) { return false; }

 private:
  void ProcessGet();
  bool find(const std::string& path);
  void sendResponse();

  btkFSEntry root_;
  btkFSEntryInfo file_;
};
