// Inside the library: what the parts of an author-state file share. Functions return false when the
// stream took less than they wrote.
#pragma once

#include <cstdint>
#include <string>
#include <vector>

#include "writers/kss/context.h"

struct dvfStateItem;
struct dvfStateNode;
struct dvfStateNodeList;

namespace kss {

// Documents of the older kinds call some elements otherwise.
enum StateVocabulary { STATES_OLD = 0, STATES_NEW = 2, STATES_WITH_OBJECTS = 3 };

struct StateWriter {
  Output output;
  StateVocabulary vocabulary = STATES_NEW;
  AppearanceTable appearances;
  int pmiVisible = -1;  // what the last state that says so makes of annotations; -1: none did
  const dvfAssembly* component;             // that the entries at hand belong to
  std::vector<const dvfStateItem*> within;  // representations whose entries are being written
};

// The text in UTF-8 for an attribute, or with line breaks for the content of an element.
std::string stateText(const char* text, const char* lineBreak = "&#10;");
void addText(Element* element, const char* name, const char* text);  // nothing for null
void addTruth(Element* element, const char* name, bool value);
void addNumber(Element* element, const char* name, double value, const char* format = "%f");

// What a state says of its components (state_entries.cpp).
bool writeNodes(StateWriter* writer, const dvfStateNode* first);

}  // namespace kss
