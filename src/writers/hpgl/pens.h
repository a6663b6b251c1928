// Inside the writer: the pens and line types of a drawing, and those that are currently selected.
#pragma once

#include <string>
#include <vector>

struct dappAppearance;
struct dotGroup;

namespace hpgl {

struct Stroke {
  int pen = 1;
  float width = 0.00025f;
  int lineType = 0;  // 0: solid
  float length = 0;  // of one repeat of the line pattern
};

class Pens {
 public:
  // Registers the pen and line type that a group needs. Call this for all groups before header().
  void collect(const dotGroup* group);

  // Returns the commands that define the pens and line types: "PC0,0,0,0PC1,254,254,254UL1,..."
  std::string header() const;
  int count() const { return static_cast<int>(pens_.size()); }

  // Whether triangles are drawn. If some group has no appearance of its own, they aren't, since
  // they would cover the lines of the whole drawing.
  bool drawsTriangles() const { return !hasDefault_; }

  // Returns the appearance with which a group is drawn, or null if there is none.
  const dappAppearance* lookOf(const dotGroup* group) const;
  Stroke strokeOf(const dappAppearance* appearance) const;

  // Returns the commands that select this pen, width and line type.
  std::string change(const Stroke& stroke);

 private:
  std::vector<std::string> pens_ = {"0,0,0", "254,254,254"};
  std::vector<std::string> lineTypes_;  // patterns such as "D10U5", numbered from 1
  bool hasDefault_ = false;
  const dappAppearance* first_ = nullptr;  // first appearance found; replaces the default one
  Stroke current_ = {-1, 0.00025f, 0, 0};
};

}  // namespace hpgl
