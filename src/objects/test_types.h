// For tests: a class, a class derived from it, and a function that catches the framework's
// exceptions.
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

  // The constructor adds 1 to *living and the destructor subtracts 1, so a test can count the nodes
  // that exist.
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

// Returns the index of a virtual function in the table of its class. A destructor takes two
// entries.
template <class Operation>
size_t slotOf(Operation operation) {
  size_t places[2];  // the first is the offset in the table, plus 1
  static_assert(sizeof places == sizeof operation);
  memcpy(places, &operation, sizeof places);
  return (places[0] - 1) / sizeof(void*);
}

// Returns the exception that `action` throws. When it doesn't throw, the test fails and null is
// returned.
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
