// Reads a message body with several parts, separated by lines of "--" and a boundary text (RFC
// 2046).
//
//   btkIMPStreamBuf parts(body, "xyz");        // starts with the text before the first boundary
//   while (parts.NextPart()) readAll(&parts);  // each part ends like the end of a file
//
// Nothing after the last boundary's line is read from the body.
#pragma once

#include <streambuf>
#include <string>
#include <string_view>

class btkIMPStreamBuf : public std::streambuf {
 public:
  btkIMPStreamBuf() = default;
  btkIMPStreamBuf(std::streambuf* device, std::string_view boundary) { Attach(device, boundary); }
  btkIMPStreamBuf(const btkIMPStreamBuf&) = delete;

  // Starts reading a body from `device`, whose parts are separated by `boundary`. The caller keeps
  // ownership of `device`.
  void Attach(std::streambuf* device, std::string_view boundary);
  void Release() { Attach(nullptr, ""); }

  // Skips the rest of the present part and goes to the next one. Returns false if there is no other
  // part, or if the body is incomplete.
  bool NextPart();
  bool IsCut() const { return isCut_; }  // the body ended before its last boundary

 protected:
  int_type underflow() override;

 private:
  enum class Place { InPart, AtBoundary, AtEnd };

  void takeLine();
  bool readPiece();
  bool isBoundary();

  std::streambuf* device_ = nullptr;
  std::string boundary_;  // with the leading "--"
  Place place_ = Place::AtEnd;
  bool isLineStart_ = true;
  bool isCut_ = false;
  std::string piece_;  // a line with its line end, or a part of a long line
  std::string held_;   // the previous line end, which belongs to the boundary if one follows
  std::string area_;   // the get area
};
