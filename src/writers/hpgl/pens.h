// Inside the writer: the pens and line types of one drawing, and which of them the file uses now.
#pragma once

#include <string>
#include <vector>

struct dappAppearance;
struct dotGroup;

namespace hpgl {

struct Stroke {
  int pen = 1;
  float width = 0.00025f;
  int lineType = 0;  // 0 solid
  float length = 0;  // of the pattern
};

class Pens {
 public:
  // Takes in what a group of the drawing needs. All groups go first, then the header.
  void collect(const dotGroup* group);

  // "PC0,0,0,0PC1,254,254,254UL1,..."
  std::string header() const;
  int count() const { return static_cast<int>(pens_.size()); }

  // Where a group has no look, triangles would cover the lines of the whole drawing.
  bool drawsTriangles() const { return !hasDefault_; }

  // The look that a group is drawn in; null for none.
  const dappAppearance* lookOf(const dotGroup* group) const;
  Stroke strokeOf(const dappAppearance* appearance) const;

  // The commands that bring the file to this stroke.
  std::string change(const Stroke& stroke);

 private:
  std::vector<std::string> pens_ = {"0,0,0", "254,254,254"};
  std::vector<std::string> lineTypes_;  // patterns such as "D10U5", numbered from 1
  bool hasDefault_ = false;
  const dappAppearance* first_ = nullptr;  // stands in for the default one
  Stroke current_ = {-1, 0.00025f, 0, 0};
};

}  // namespace hpgl
