/*
 * Reads XML files token by token and translates their element and attribute names into DVCON_WORD_
 * numbers. The table is handed over when the file is opened. After that, next() moves to another
 * token, and the is... methods examine the current one without moving. When the loop over the
 * tokens is over, endsWith tells whether the file was complete up to the expected end tag.
 */
#include "driver/dvcon/jobs/words.h"

#include <unistd.h>

#include <cerrno>

#include "foundation/dfu/xml.h"
#include "platform/plat/error.h"
#include "platform/plat/file.h"

namespace {

// The entry with 0 ends the table, so new words go before it. No word may have the number 0,
// because next() takes it for an unknown name.
dfuKeyword words[] = {
    {DVCON_WORD_PRINT, 0, "printconfig"},
    {DVCON_WORD_CLASH, 0, "ksc"},
    {DVCON_WORD_PUBLISH, 0, "publish"},
    {DVCON_WORD_PROPERTIES, 0, "kss_properties"},
    {DVCON_WORD_INPUT, 0, "input"},
    {DVCON_WORD_PATH, 0, "path"},
    {DVCON_WORD_FILE_NAME, 0, "filename"},
    {DVCON_WORD_FILE_TYPE, 0, "filetype"},
    {DVCON_WORD_CONVERSION_TYPE, 0, "convtype"},
    {DVCON_WORD_FORM_NAME, 0, "formname"},
    {DVCON_WORD_PART_NAME, 0, "partname"},
    {DVCON_WORD_WORKSPACE, 0, "workspace"},
    {DVCON_WORD_RECIPE, 0, "rcpname"},
    {DVCON_WORD_OUTPUT, 0, "output"},
    {DVCON_WORD_TYPE_NAME, 0, "typename"},
    {DVCON_WORD_FILE, 0, "file"},
    {DVCON_WORD_TYPE, 0, "type"},
    {DVCON_WORD_DISPLAY_NAME, 0, "display-name"},
    {DVCON_WORD_OUTPUT_PREFIX, 0, "output-prefix"},
    {DVCON_WORD_OUTPUT_SUFFIX, 0, "output-suffix"},
    {DVCON_WORD_OPTION, 0, "option"},
    {DVCON_WORD_NAME, 0, "name"},
    {DVCON_WORD_VALUE, 0, "value"},
    {DVCON_WORD_MQXB, 0, "mqxb"},
    {DVCON_WORD_CREATE_DUMMY, 0, "createdummy"},
    {DVCON_WORD_AUTOMATED_TEST, 0, "automatedtest"},
    {DVCON_WORD_TEST_FLAGS, 0, "mqxbflags"},
    {DVCON_WORD_COMP, 0, "comp"},
    {DVCON_WORD_ID, 0, "id"},
    {DVCON_WORD_PROPERTY_GROUP, 0, "propertygroup"},
    {DVCON_WORD_PROPERTY, 0, "property"},
    {DVCON_WORD_COMPONENT, 0, "component"},
    {DVCON_WORD_VISIBLE, 0, "visible"},
    {DVCON_WORD_SELF, 0, "self"},
    {DVCON_WORD_CHILD, 0, "child"},
    {DVCON_WORD_TEXTURES, 0, "textures"},
    {DVCON_WORD_FACE, 0, "face"},
    {DVCON_WORD_VERTICES, 0, "vertices"},
    {DVCON_WORD_POINT, 0, "point"},
    {DVCON_WORD_COUNT, 0, "count"},
    {DVCON_WORD_VECTOR, 0, "vector"},
    {DVCON_WORD_OVERWRITE, 0, "overwrite"},
    {DVCON_WORD_MAPPING_VERSION, 0, "mapping_version"},
    {0, 0, ""},
};

}  // namespace

// If the file can be read, its content must be the problem. Otherwise errno still holds the reason
// from the call of Access.
std::string dvconXmlProblem(const char* name) {
  return plat::Access(name, R_OK) ? "it holds no XML" : plat::ErrorText(errno);
}

// For anything but a regular file, such as a folder, file_ stays null. Callers must test the
// object before they call next(), which uses file_ unchecked.
dvconXmlFile::dvconXmlFile(const char* name)
    : file_(plat::IsRegular(name) ? dfuXmlFileOpen(name, nullptr, DFU_READ, words) : nullptr) {}

dvconXmlFile::~dvconXmlFile() {
  if (file_) dfuFileClose(file_);
}

int32_t dvconXmlFile::next() {
  // Attributes of unknown elements are skipped, so that a "filename" in one isn't taken for that
  // of a known element. Elements inside an unknown one are still returned.
  int32_t type = dfuXmlTokenRead(file_);
  while (type == DFU_XML_ATTRIBUTE && inUnknown_) type = dfuXmlTokenRead(file_);
  // At the end of the file or after an error lastEnd_ keeps its value, which endsWith needs. Any
  // other token but an end tag sets it to -1.
  if (type > 0) {
    inUnknown_ = type == DFU_XML_START && file_->token.id == 0;
    lastEnd_ = type == DFU_XML_END ? file_->token.id : -1;
  }
  return type;
}

// If a file stops after "</comp>", lastEnd_ is the word for "comp". The check for "textures" then
// fails and reports the missing end tag.
bool dvconXmlFile::endsWith(int32_t word) const {
  if (type() == DFU_XML_ERROR) return false;  // already reported
  if (lastEnd_ == word) return true;
  dfuXmlError(file_, DFU_XML_END, word);
  return false;
}

bool dvconXmlFile::isStart(int32_t word) const {
  return type() == DFU_XML_START && file_->token.id == word;
}

bool dvconXmlFile::isEnd(int32_t word) const {
  return type() == DFU_XML_END && file_->token.id == word;
}

bool dvconXmlFile::isAttribute(int32_t word) const {
  return type() == DFU_XML_ATTRIBUTE && file_->token.id == word;
}

// Moves on even if the answer is false, so the token before is gone. An attribute with an empty
// value counts as absent.
bool dvconXmlFile::nextIsAttribute(int32_t word) {
  next();
  return isAttribute(word) && *text();
}
