/*
 * Turns one author state into an XML document and writes it to a file of its own. The item is
 * first checked in full, so that an unusable one is refused before a file exists. The document is
 * then produced from the outside in: declaration, root element, table of appearances, and the tree
 * of states with their scripts and component entries. One StateWriter travels through all these
 * steps and carries the output stream, the vocabulary, the collected appearances and the current
 * PMI visibility. Each step returns false on failure, which stops the steps after it.
 */
#include "writers/kss/state_file.h"

#include <cerrno>

#include "foundation/dfu/file.h"
#include "foundation/dpg/convert.h"
#include "foundation/dpg/error.h"
#include "foundation/dpg/text.h"
#include "foundation/drcp/recipe.h"
#include "geometry/dm/collect.h"
#include "platform/plat/error.h"
#include "structure/dvf/file.h"
#include "structure/dvf/journal/journal.h"
#include "structure/dvf/names/output_place.h"
#include "structure/dvf/output/output_selection.h"
#include "structure/dvf/states/appearance_state.h"
#include "structure/dvf/states/state.h"
#include "structure/dvf/states/state_item.h"
#include "writers/kss/state_writer.h"

namespace kss {
namespace {

// Maps a kind to its short name by position, so the table has to stay in the order of the kind
// numbers: 1 gives "grp", 7 gives "msq". Kind 0 and numbers from 8 up give null, which isWritable
// takes as "not set".
const char* prefix(uint8_t kind) {
  static const char* const kPrefixes[] = {nullptr, "grp", "ads", "mvs", "mes", "mar", "msc", "msq"};
  return kind < std::size(kPrefixes) ? kPrefixes[kind] : nullptr;
}

// The index is the type number, and the result is the tag of the element: 2 gives "key", while 0
// and 7 or more give null.
const char* word(uint8_t type) {
  static const char* const kWords[] = {nullptr, "set", "key", "shot", "take", "scene", "movie"};
  return type < std::size(kWords) ? kWords[type] : nullptr;
}

// Checks an author state, a saved presentation of a component, before its file is created. Returns
// false, after reporting an error, if the state has no content, or if its kind or the type of one
// of its items is missing or unknown.
bool isWritable(const dvfStateItem* item) {
  if (!item->group) {
    dpgError(11078, 1, "AS File is NULL - cannot write\n");
    return false;
  }
  if (!prefix(item->group->kind)) {
    dpgError(11077, 1, "Author State file type has not been set\n");
    return false;
  }
  // writeStates passes the result of word() on without testing it, so a type that has no tag must
  // be caught here.
  for (const dvfState* state = item->group->states; state; state = dvfStateNext(state)) {
    if (word(state->type)) continue;
    if (state->type == DVF_STATE_TYPE_UNSET) {
      dpgError(11075, 1, "Author State item type has not been set\n");
    } else {
      dpgError(11076, 1, "Unknown Author State item type (%d)\n", state->type);
    }
    return false;
  }
  return true;
}

void addTime(Element* element, const dvfState* state) {
  // Both time modes contain the percent bit, so that bit alone tells whether a time is set. Which
  // mode it is takes a comparison of the whole masked value.
  const uint32_t mode = state->flags & DVF_AUTHOR_STATE_TIME_MODE;
  if (!(mode & DVF_AUTHOR_STATE_TIME_PERCENT)) return;
  if (mode == DVF_AUTHOR_STATE_TIME_PERCENT && state->type == DVF_STATE_TYPE_KEY) {
    // A time of 25 becomes "25%" here, but "25.000000" in the absolute mode, which uses the
    // default format.
    addNumber(element, "time", state->time, "%g%%");
  } else if (mode == DVF_AUTHOR_STATE_TIME_ABSOLUTE && state->type == DVF_STATE_TYPE_KEY) {
    addNumber(element, "time", state->time);
  } else if (mode == DVF_AUTHOR_STATE_TIME_ABSOLUTE && state->type == DVF_STATE_TYPE_SHOT) {
    addNumber(element, "duration", state->time);
  } else {
    // The state is still written, only without a time. A take with an absolute time ends up here.
    dpgWarning(1, "Unexpected time setting on Author State item type (%d)\n", state->type);
  }
}

// Writes the text of a script, which belongs to an author state (a saved presentation of a
// component). No blank may stand between the text and the XML tags around it, since it would belong
// to the text. Returns false if writing failed.
bool writeBody(Output* output, const dvfScriptBody* body) {
  std::string line(output->indentation, ' ');
  line += "<body";
  if (body->language) line += " language=\"" + stateText(body->language) + "\"";
  if (body->preferred) line += " preferred=\"true\"";
  line += ">" + stateText(body->text, "<br/>") + "</body>\n";
  return dfuFileWrite(output->file, static_cast<int64_t>(line.size()), 1, line.data()) == 0;
}

bool writeScripts(Output* output, const dvfScript* script) {
  const Tag tag = {0, "script"};
  for (; script; script = script->next) {
    // The test comes before the Element is made, so a script without bodies leaves no empty tag
    // behind and doesn't count as a failure.
    if (!script->bodies) {
      dpgWarning(1, "Author state Script found with no body\n");
      continue;
    }
    Element element(output, tag);
    addText(&element, "id", script->name);
    bool good = element.write(true);
    for (const dvfScriptBody* body = script->bodies; body && good; body = body->next) {
      good = writeBody(output, body);
    }
    if (!good || !end(output, tag)) return false;
  }
  return true;
}

// Goes through siblings in the loop and through children by recursion, so the nesting of the
// elements follows that of the states.
bool writeStates(StateWriter* writer, const dvfState* state) {
  for (; state; state = state->next) {
    const Tag tag = {0, word(state->type)};
    Element element(&writer->output, tag);
    addText(&element, "id", state->id);
    addText(&element, "name", state->name);
    if (state->flags & DVF_AUTHOR_STATE_PMI_SET) {
      // Kept in the writer as well as in the attribute, and set before writeNodes receives that
      // writer. A state without the flag leaves the value as it was.
      writer->pmiVisible = (state->flags & DVF_AUTHOR_STATE_PMI_VISIBLE) != 0;
      element.escaped("pmiVisibility", writer->pmiVisible ? "1" : "0");
    }
    addText(&element, "useid", state->useId);
    if (state->flags & DVF_AUTHOR_STATE_PREFERRED) addTruth(&element, "preferred", true);
    if (state->flags & DVF_AUTHOR_STATE_DISABLED) addTruth(&element, "disabled", true);
    addTime(&element, state);
    if (state->flags & DVF_AUTHOR_STATE_COST) addNumber(&element, "cost", state->cost);

    // A state without content becomes a single closed tag, such as <take/>. The same value decides
    // whether end() is due, so the two can't disagree.
    const bool isEmpty = !state->scripts && !state->nodes.first && !state->firstChild;
    if (!element.write(!isEmpty)) return false;
    if (isEmpty) continue;
    // Scripts come first, then component entries, then child states, whatever the order in which
    // they were added to the state.
    if (!writeScripts(&writer->output, state->scripts) || !writeNodes(writer, state->nodes.first) ||
        !writeStates(writer, state->firstChild) || !end(&writer->output, tag)) {
      return false;
    }
  }
  return true;
}

// Tells dmCollectUnique how to get from a state to its appearances: through the states, the
// entries of each state, and the list of appearances in the details of each entry.
struct AppearanceLinks {
  static const dvfStateNode* tree(const dvfState* state) { return state->nodes.first; }
  static const dvfState* next(const dvfState* state) { return dvfStateNext(state); }
  static const dvfStateNode* next(const dvfStateNode* node) { return dvfStateNodeNext(node); }
  static const dvfAppearanceState* entries(const dvfStateNode* node) {
    return dvfStateNodeDetailsGet(node).appearances;
  }
  static const dappAppearance* object(const dvfAppearanceState* look) { return look->appearance; }
};

// Writes the table of the appearances that author states give to components. Only documents with
// combined states have this table; these join several saved presentations, such as a view and a
// section. Returns false if writing failed.
bool writeAppearances(StateWriter* writer, const dvfStateItem* item) {
  // This looks at the kind of the item, while the namespace and the vocabulary follow the kind of
  // its group.
  if (item->kind != DVF_STATE_KIND_COMBINED) return true;
  const dvfState* states = item->group->states;
  // Must run before writeStates, because the entries there refer to appearances by their index in
  // this table.
  dmCollectUnique<AppearanceLinks>(&writer->appearances, states);
  return writer->appearances.isEmpty() || writer->appearances.write(&writer->output);
}

bool writeDocument(StateWriter* writer, const dvfStateItem* item) {
  constexpr char kDeclaration[] = "<?xml version=\"1.0\" encoding=\"UTF-8\"?>\n";
  // A null prefix can't be put into a string. isWritable has already turned away kinds without
  // one.
  const std::string kind = prefix(item->group->kind);
  const Tag root = {0, "ksa"};
  Element element(&writer->output, root);
  // For the prefix "grp" this declares xmlns:grp as "urn:author-states:ksa/grp".
  element.escaped(("xmlns:" + kind).c_str(), "urn:author-states:ksa/" + kind);
  element.escaped("version", writer->vocabulary == STATES_WITH_OBJECTS ? "3.0" : "2.0");
  // The order of the operands is the order in the file. The size leaves out the terminating zero
  // of the declaration.
  return dfuFileWrite(writer->output.file, sizeof kDeclaration - 1, 1, kDeclaration) == 0 &&
         element.write(true) && writeAppearances(writer, item) &&
         writeStates(writer, item->group->states) && end(&writer->output, root);
}

StateVocabulary vocabularyOf(const dvfFile* file, const dvfStateGroup* group) {
  // Relies on the numeric order of the kinds: everything up to DVF_STATE_KIND_OLD_SEQUENCE counts
  // as old. The recipe is read only for newer kinds.
  if (group->kind <= DVF_STATE_KIND_OLD_SEQUENCE) return STATES_OLD;
  return dvfFileIsKStelOutput(file->recipe->adapter) ? STATES_WITH_OBJECTS : STATES_NEW;
}

// Creates the file for an author state, a saved presentation of a component, and writes its
// content. Returns false after it has reported an error.
bool writeFile(dvfFile* file, StateWriter* writer, const dvfStateItem* item) {
  const std::string name = dvfFileOutputPath(file, item->fileName, nullptr);
  // The stream is opened under the path returned here, while messages show `name`.
  const std::string started = dvfFileStartOutput(file, DVF_OUTPUT_FILE_SHAPE, name);
  if (started.empty()) return false;
  dfuFile* stream = writer->output.file = dfuFileOpenWrite(started.c_str(), 0);
  // The result of writeDocument is an argument of dfuFileFinish, so an opened stream is finished
  // after a failure too.
  if (stream && dfuFileFinish(stream, writeDocument(writer, item))) return true;
  // Taken before dpgError is called, since further calls may change errno.
  const std::string cause = plat::ErrorText(errno);
  dpgError(11079, 1,
           stream ? "Failed to write [%s]: %s\n" : "Failed to open [%s] for writing: %s\n",
           name.c_str(), cause.c_str());
  return false;
}

}  // namespace

std::string stateText(const char* text, const char* lineBreak) {
  std::string result;
  const std::string utf8 = charactersOf(dpgEmptyIfNull(dpgStringSystemToUtf8(text)));
  for (const char* c = utf8.c_str(); *c; c++) {
    // Has to precede the test for control characters, which would otherwise turn the newline into
    // "?".
    if (*c == '\n') {
      result += lineBreak;
    } else if (*c == '<') {
      result += "&lt;";
    } else if (*c == '>') {
      result += "&gt;";
    } else if (*c == '&') {
      result += "&amp;";
    } else if (*c == '"') {
      result += "&quot;";
    } else if (static_cast<uint8_t>(*c) < 0x20) {
      // The cast to an unsigned type matters where char is signed: the bytes of non-ASCII
      // characters would be negative there and would all end up here. A tab does, and becomes "?".
      dpgWarning(1, "Invalid character %c in string %s\n", *c, text);
      result += '?';
    } else {
      result += *c;
    }
  }
  return result;
}

void addText(Element* element, const char* name, const char* text) {
  // A null text leaves the attribute out altogether, whereas an empty one is written as an empty
  // attribute.
  if (text) element->escaped(name, stateText(text));
}

void addTruth(Element* element, const char* name, bool value) {
  element->escaped(name, value ? "true" : "false");
}

// `format` must take exactly one double, as it goes to snprintf together with `value`.
void addNumber(Element* element, const char* name, double value, const char* format) {
  char text[400];  // the largest number needs 316 characters with "%f"
  snprintf(text, sizeof text, format, value);
  element->escaped(name, text);
}

}  // namespace kss

bool dvfAuthorStateWrite(dvfFile* file, dvfAssembly* node, const dvfStateItem* item) {
  // Returns without setting jobFailed, so an invalid item costs only its own document.
  if (!kss::isWritable(item)) return false;
  kss::StateWriter writer;
  writer.output.xml = true;
  writer.vocabulary = kss::vocabularyOf(file, item->group);
  writer.component = node;
  writer.within.push_back(item);
  if (kss::writeFile(file, &writer, item)) return true;
  dpgErrors.jobFailed = true;
  return false;
}
