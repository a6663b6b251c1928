// For tests: two classes, one below the other, and how to catch what the framework throws.
#pragma once

#include <gtest/gtest.h>

#include <cstring>

#include "objects/exceptions.h"

class Node : public virtual xobject {
 public:
  static const xrtti& rtti() {
    static constexpr xrttiattr attributes[] = {
        xrttiRow<&Node::getNext, &Node::setNext>("Next", true),
        xrttiRow<&Node::getNumber, &Node::setNumber>("Number", true),
        xrttiRow<&Node::getExtra, &Node::setExtra>("Extra", true)};
    static constexpr xrttistruct type("test::Node", {}, attributes);
    return type;
  }
  const xrtti& getRtti() const override { return rtti(); }
  void* castTo(const xrtti& type) override { return xcastTo<Node, xobject>(this, type); }

  // `living` counts the objects that are there.
  explicit Node(int* living = nullptr) : living_(living) {
    if (living_) ++*living_;
  }
  ~Node() override {
    if (living_) --*living_;
  }
  bool canDestroy() override { return !stays; }

  xrchandle<Node> getNext() { return next; }
  void setNext(xrchandle<Node> value) { next = value; }
  xint getNumber() { return number; }
  void setNumber(xint value) { number = value; }
  xany getExtra() { return extra; }
  void setExtra(const xany& value) { extra = value; }

  xrchandle<Node> next;
  xint number = xintNil;
  xany extra = xany::nil();
  bool stays = false;

 private:
  int* living_;
};

class Leaf : public virtual Node {
 public:
  static const xrtti& rtti() {
    static constexpr xrttigetter bases[] = {Node::rtti};
    static constexpr xrttiattr attributes[] = {xrttiRow<&Leaf::getSize, &Leaf::setSize>("Size")};
    static constexpr xrttistruct type("test::Leaf", bases, attributes);
    return type;
  }
  const xrtti& getRtti() const override { return rtti(); }
  void* castTo(const xrtti& type) override { return xcastTo<Node, Leaf, xobject>(this, type); }
  xreal getSize() { return size; }
  void setSize(xreal value) { size = value; }

  xreal size = 0;
};

// The place of a virtual operation among those of its class. A destructor takes two places.
template <class Operation>
size_t slotOf(Operation operation) {
  size_t places[2];  // the first is 1 more than the offset
  static_assert(sizeof places == sizeof operation);
  memcpy(places, &operation, sizeof places);
  return (places[0] - 1) / sizeof(void*);
}

// The exception that `action` throws; null and a failed test when there is none.
template <class Action>
xrchandle<cipXException> thrownBy(Action action) {
  try {
    action();
  } catch (xthrowable* thrown) {
    const auto held = xrchandle<xthrowable>::adopt(thrown);
    return xnarrow<cipXException>(held);
  }
  ADD_FAILURE() << "nothing was thrown";
  return nullptr;
}
