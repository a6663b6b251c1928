// Reads a body of several parts, with lines of "--" and a boundary text between them (RFC 2046).
//
//   btkIMPStreamBuf parts(body, "xyz");            // before the first boundary stands a preamble
//   while (parts.NextPart()) readAll(&parts);      // each part ends as if the data did
//
// Nothing behind the last boundary's line is taken from the body.
#pragma once

#include <streambuf>
#include <string>
#include <string_view>

class btkIMPStreamBuf : public std::streambuf {
 public:
  btkIMPStreamBuf() = default;
  btkIMPStreamBuf(std::streambuf* device, std::string_view boundary) { Attach(device, boundary); }
  btkIMPStreamBuf(const btkIMPStreamBuf&) = delete;

  void Attach(std::streambuf* device, std::string_view boundary);  // which stays the caller's
  void Release() { Attach(nullptr, ""); }

  // Leaves out what wasn't read of this part. False: it was the last one, or the body was cut.
  bool NextPart();
  bool IsCut() const { return isCut_; }  // it has ended before its last boundary

 protected:
  int_type underflow() override;

 private:
  enum class Place { InPart, AtBoundary, AtEnd };

  void takeLine();
  bool readPiece();
  bool isBoundary();

  std::streambuf* device_ = nullptr;
  std::string boundary_;  // with its "--"
  Place place_ = Place::AtEnd;
  bool isLineStart_ = true;
  bool isCut_ = false;
  std::string piece_;  // a line with its end, or a part of a long one
  std::string held_;   // the line end before, which belongs to a boundary that may follow
  std::string area_;   // what is being read
};
