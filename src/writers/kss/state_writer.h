// Inside the library: declarations shared by the sources that write author-state files. The
// functions return false if writing to the file failed.
#pragma once

#include <cstdint>
#include <string>
#include <vector>

#include "writers/kss/context.h"

struct dvfStateItem;
struct dvfStateNode;
struct dvfStateNodeList;

namespace kss {

// Documents of the older kinds use other names for some elements.
enum StateVocabulary { STATES_OLD = 0, STATES_NEW = 2, STATES_WITH_OBJECTS = 3 };

struct StateWriter {
  Output output;
  StateVocabulary vocabulary = STATES_NEW;
  AppearanceTable appearances;
  // Whether annotations are visible according to the last state that says so; -1: none did.
  int pmiVisible = -1;
  const dvfAssembly* component;             // the component to which the current entries belong
  std::vector<const dvfStateItem*> within;  // representations whose entries are being written
};

// Converts a text to escaped UTF-8. The default line break is for attributes; the content of an
// element needs another one.
std::string stateText(const char* text, const char* lineBreak = "&#10;");
// Adds nothing if `text` is null.
void addText(Element* element, const char* name, const char* text);
void addTruth(Element* element, const char* name, bool value);
void addNumber(Element* element, const char* name, double value, const char* format = "%f");

// Writes the entries of a state for its components (state_entries.cpp).
bool writeNodes(StateWriter* writer, const dvfStateNode* first);

}  // namespace kss
