// Inside the library: declarations shared by the sources that write author states, the saved
// presentations of a model. The functions return false if writing to the file failed.
#pragma once

#include <cstdint>
#include <string>
#include <vector>

#include "writers/kss/context.h"

struct dvfStateItem;
struct dvfStateNode;
struct dvfStateNodeList;

namespace kss {

// Decides which names a document uses for some of its elements. The document describes a state, a
// saved presentation of a component. For older kinds of states (STATES_OLD), the element for a view
// is called "camera", otherwise "view".
enum StateVocabulary { STATES_OLD = 0, STATES_NEW = 2, STATES_WITH_OBJECTS = 3 };

struct StateWriter {
  Output output;
  StateVocabulary vocabulary = STATES_NEW;
  AppearanceTable appearances;
  // Whether annotations are visible in this state, a saved presentation of a component: 1 if they
  // are, 0 if they are hidden, -1 if that isn't known yet. Each entry of the state that is written
  // may set this value, and the last one counts.
  int pmiVisible = -1;
  const dvfAssembly* component;             // the component to which the current entries belong
  std::vector<const dvfStateItem*> within;  // representations whose entries are being written
};

// Converts a text to UTF-8 and escapes it for XML. `lineBreak` replaces line breaks; the default is
// for attributes, while the content of an element needs another one.
std::string stateText(const char* text, const char* lineBreak = "&#10;");
// Add an attribute to an element. addText adds nothing if `text` is null.
void addText(Element* element, const char* name, const char* text);
void addTruth(Element* element, const char* name, bool value);
void addNumber(Element* element, const char* name, double value, const char* format = "%f");

// Writes the entries of an author state, a saved presentation of a component. Each entry says what
// the state changes about one component. `first` is the first entry of a list. Returns false if
// writing failed.
bool writeNodes(StateWriter* writer, const dvfStateNode* first);

}  // namespace kss
