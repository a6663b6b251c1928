// The server's side of one HTTP exchange: reads a request and answers it. Only programs outside the
// repository use this header.
//
//   btkServe Server::ProcessRequest(btkSocketStream& client) {
//     btkHTTPStream http(client.Detach(), "/srv/pages");
//     if (http.ReadRequest()) http.ProcessRequest();
//     return btkServe::Done;
//   }
//
// The answer to a GET consists of headers about a file below the root folder. A server that also
// delivers the file has to write its contents afterwards.
#pragma once

#include "toolkit/network/http_message.h"
#include "toolkit/network/socket_stream.h"
#include "toolkit/paths/entry.h"

class btkHTTPStream : public btkSocketStream {
 public:
  explicit btkHTTPStream(std::unique_ptr<btkStreamSocket> socket, const btkFSEntry& root = ".");
  ~btkHTTPStream() override { Close(); }

  // Reads a request. If it is malformed or comes too late, answers "Bad Request" and returns false.
  bool ReadRequest(const btkTimeVal& timeOut = btkTimeVal(10, 0));
  void ProcessRequest();  // answers every method but GET with "Bad Request"
  void SendBadRequest();

  // Returns the file that was asked for, after a GET request that was answered with the status 200.
  const btkFSEntryInfo& File() const { return file_; }

  httpRequest request;
  httpResponse response;

 protected:
  // Can send a client elsewhere: called for each existing file that is asked for. If it returns
  // true, the client is told to ask for `location` instead.
  virtual bool GetRedirect(const std::string& /*path*/, std::string* /*location*/) { return false; }

 private:
  void ProcessGet();
  bool find(const std::string& path);
  void sendResponse();

  btkFSEntry root_;
  btkFSEntryInfo file_;
};
