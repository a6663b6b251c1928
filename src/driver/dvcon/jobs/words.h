// Elements and attributes of the XML files that come with a job.
#pragma once

#include <cstdint>
#include <string>

#include "foundation/dfu/file.h"

enum dvconWord : int32_t {
  DVCON_WORD_PRINT = 1,
  DVCON_WORD_CLASH,
  DVCON_WORD_PUBLISH,
  DVCON_WORD_PROPERTIES,
  DVCON_WORD_INPUT,
  DVCON_WORD_PATH,
  DVCON_WORD_FILE_NAME,
  DVCON_WORD_FILE_TYPE,
  DVCON_WORD_CONVERSION_TYPE,
  DVCON_WORD_FORM_NAME,
  DVCON_WORD_PART_NAME,
  DVCON_WORD_WORKSPACE,
  DVCON_WORD_RECIPE,
  DVCON_WORD_OUTPUT,
  DVCON_WORD_TYPE_NAME,
  DVCON_WORD_FILE,
  DVCON_WORD_TYPE,
  DVCON_WORD_DISPLAY_NAME,
  DVCON_WORD_OUTPUT_PREFIX,
  DVCON_WORD_OUTPUT_SUFFIX,
  DVCON_WORD_OPTION,
  DVCON_WORD_NAME,
  DVCON_WORD_VALUE,
  DVCON_WORD_MQXB,
  DVCON_WORD_CREATE_DUMMY,
  DVCON_WORD_AUTOMATED_TEST,
  DVCON_WORD_TEST_FLAGS,
  DVCON_WORD_COMP,
  DVCON_WORD_ID,
  DVCON_WORD_PROPERTY_GROUP,
  DVCON_WORD_PROPERTY,
  DVCON_WORD_COMPONENT,
  DVCON_WORD_VISIBLE,
  DVCON_WORD_SELF,
  DVCON_WORD_CHILD,
  DVCON_WORD_TEXTURES,
  DVCON_WORD_FACE,
  DVCON_WORD_VERTICES,
  DVCON_WORD_POINT,
  DVCON_WORD_COUNT,
  DVCON_WORD_VECTOR,
  DVCON_WORD_OVERWRITE,
  DVCON_WORD_MAPPING_VERSION,
};

// Returns the reason why a file can't be opened as XML, such as "No such file or directory". It is
// meant for the end of a message.
std::string dvconXmlProblem(const char* name);

// An open XML file, such as a job file. It knows the elements and attributes that have a constant
// DVCON_WORD_... in this header. The destructor closes the file. As a bool, the object is false if
// the file can't be opened.
class dvconXmlFile {
 public:
  explicit dvconXmlFile(const char* name);
  ~dvconXmlFile();
  dvconXmlFile(const dvconXmlFile&) = delete;

  explicit operator bool() const { return file_; }
  dfuFile* get() const { return file_; }

  // Reads the next token, which is a tag, an attribute or a text. Returns its type (DFU_XML_...),
  // which is above 0, or else 0 or less at the end of the file and after an error. Skips the
  // attributes of unknown elements.
  int32_t next();

  // Call it at the end of the file. Returns whether the last token was the end tag of `word`, the
  // outermost element. If not, the file is incomplete or damaged, which is reported.
  bool endsWith(int32_t word) const;

  int32_t type() const { return file_->token.type; }
  const char* text() const { return file_->token.text; }

  bool isStart(int32_t word) const;
  bool isEnd(int32_t word) const;
  bool isAttribute(int32_t word) const;
  bool nextIsAttribute(int32_t word);  // and its value isn't empty

 private:
  dfuFile* file_;
  bool inUnknown_ = false;
  int32_t lastEnd_ = -1;  // element whose end tag was the last token, else -1
};
