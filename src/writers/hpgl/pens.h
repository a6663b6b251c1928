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
  // Adds the pen and line type that a group (lines and triangles with the same appearance) needs to
  // those that header() defines. So call this for all groups before header().
  void collect(const dotGroup* group);

  // Returns the commands that define the pens and line types: "PC0,0,0,0PC1,254,254,254UL1,..."
  std::string header() const;
  int count() const { return static_cast<int>(pens_.size()); }

  // Returns true if triangles are drawn. Returns false if any group has the default appearance,
  // which stands for wireframe: then only lines are drawn, because filled triangles would hide
  // them.
  bool drawsTriangles() const { return !hasDefault_; }

  // Returns the appearance with which a group is drawn, or null if there is none.
  const dappAppearance* lookOf(const dotGroup* group) const;
  Stroke strokeOf(const dappAppearance* appearance) const;

  // Returns the plotter commands that select the pen, width and line type of `stroke`.
  std::string change(const Stroke& stroke);

 private:
  std::vector<std::string> pens_ = {"0,0,0", "254,254,254"};
  std::vector<std::string> lineTypes_;  // patterns such as "D10U5", numbered from 1
  bool hasDefault_ = false;
  const dappAppearance* first_ = nullptr;  // first appearance found; replaces the default one
  Stroke current_ = {-1, 0.00025f, 0, 0};
};

}  // namespace hpgl
