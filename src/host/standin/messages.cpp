// Messages to the user, and what is typed in answer.
//
// The plug-in's message file consists of a key, its text and an empty line for each message. "%0s"
// in a key or text stands for a value. The plug-in passes its message directory directly after the
// arguments that the key asks for.

#include <cstdio>
#include <cstring>
#include <deque>
#include <fstream>
#include <optional>
#include <string>

#include "host/standin/serve.h"
#include "platform/plat/text.h"

using namespace host;

namespace {

std::deque<std::optional<std::string>> inputs;  // nothing: the user cancels

bool findText(const std::string& file, const std::string& key, std::string* text) {
  std::ifstream lines(file);
  for (std::string line; std::getline(lines, line);) {
    if (line == key) return static_cast<bool>(std::getline(lines, *text));
  }
  return false;
}

}  // namespace

void host::readInputs(JsonObject& json) {
  if (!json.has("inputs")) return;
  for (const nlohmann::json& input : json.at("inputs")) {
    if (!input.is_null() && !input.is_string()) json.fail("inputs", "must be texts or null");
    inputs.push_back(input.is_null() ? std::nullopt : std::optional(input.get<std::string>()));
  }
}

namespace serve {

int ZemMessageDisplay(const char16_t* messageFile, const char* key, const char* value,
                      const char* messageDir) {
  const char* directory = strstr(key, "%0s") ? messageDir : value;
  const std::string file = std::string(directory) + "/" + plat::ToUtf8(messageFile);
  std::string text;
  if (!findText(file, key, &text)) {
    fprintf(stderr, "host: %s has no text \"%s\"\n", file.c_str(), key);
    return ZEM_TK_E_NOT_FOUND;
  }
  const size_t place = text.find("%0s");
  if (place != std::string::npos) text.replace(place, 3, value);
  fprintf(stderr, "host: %s\n", text.c_str());
  return ZEM_TK_NO_ERROR;
}

// Returns the text that the user types in answer to a message. The texts come from "inputs" in
// host.json, the settings of this program. When none is left, acts as if the user had cancelled.
int ZemMessageStringRead(int capacity, char16_t* text) {
  if (inputs.empty()) return ZEM_TK_USER_ABORT;
  const std::optional<std::string> input = inputs.front();
  inputs.pop_front();
  return input ? copyText(*input, text, static_cast<size_t>(capacity)) : ZEM_TK_USER_ABORT;
}

}  // namespace serve
