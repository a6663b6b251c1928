#include "neutral/model/system_param_text.h"

#include <optional>

#include "neutral/model/elements.h"
#include "neutral/model/parameters.h"
#include "neutral/model/values.h"

namespace {

constexpr std::pair<char, std::string_view> kEntities[] = {
    {'<', "&lt;"}, {'>', "&gt;"}, {'&', "&amp;"}};
constexpr char kNameTag[] = "N", kValueTag[] = "V";

// ---- Writing

void appendTagged(std::string& output, const std::string& tag, std::string_view text) {
  output += '<' + tag + '>';
  for (const char character : text) {
    const auto* entity = std::find_if(std::begin(kEntities), std::end(kEntities),
                                      [&](const auto& e) { return e.first == character; });
    if (entity != std::end(kEntities)) {
      output += entity->second;
    } else {
      output += character;
    }
  }
  output += "</" + tag + '>';
}

void appendValue(std::string& output, const xrchandle<ND_Value_J03>& value) {
  if (const auto text = ndSimpleValue(value, ND_STRING); !text.isNull()) {
    appendTagged(output, kValueTag, text->getString().c_str());
  } else if (const auto truth = ndSimpleValue(value, ND_BOOL);
             !truth.isNull() && truth->getBool() != xboolNil) {
    appendTagged(output, kValueTag, truth->getBool() ? "1" : "0");
  }
}

// ---- Reading

std::string unescape(std::string_view text) {
  std::string result;
  while (!text.empty()) {
    const auto* entity = std::find_if(std::begin(kEntities), std::end(kEntities),
                                      [&](const auto& e) { return text.starts_with(e.second); });
    const bool isEntity = entity != std::end(kEntities);
    result += isEntity ? entity->first : text[0];
    text.remove_prefix(isEntity ? entity->second.size() : 1);
  }
  return result;
}

// The text of the element that `input` begins with, which is taken off. An element without an end
// gives null and stays. Nothing when there is no such element.
std::optional<xstring> readTagged(std::string_view& input, const std::string& tag) {
  const std::string begin = '<' + tag + '>', end = "</" + tag + '>';
  if (!input.starts_with(begin)) return std::nullopt;
  const size_t length = input.substr(begin.size()).find(end);
  if (length == input.npos) return xstring();
  const std::string text = unescape(input.substr(begin.size(), length));
  input.remove_prefix(begin.size() + length + end.size());
  return text.c_str();
}

xrchandle<ND_Parameter_J03> readParameter(std::string_view input) {
  constexpr xint kReadFromText = 2;  // owner of the definitions
  static const auto access = [] {
    auto table = xnew<ND_ParameAccessTbl>();
    table->put("1", 1);
    return table;
  }();

  const auto name = readTagged(input, kNameTag);
  if (!name || name->IsEmpty()) return nullptr;
  const auto text = readTagged(input, kValueTag);
  if (!text) return nullptr;

  const auto content = xnew<ND_SimpleValue_J03_i>();
  content->setString(*text);
  const bool isTruth = *name == kModified;
  if (isTruth) content->setBool(*text == "1");
  const auto value = xnew<ND_Value_J03_i>();
  value->setValue(content);
  return xnew<ND_Parameter_J03_i>(
      value, makeParameterDefJ03(*name, *name, kReadFromText, access, isTruth ? ND_BOOL : ND_STRING,
                                 nullptr, nullptr, true));
}

}  // namespace

xrchandle<xstringsequence> writeSystemParameters(
    const xrchandle<ND_SystemParameters_J03>& parameters) {
  const auto set = xisobject(parameters.get()) ? parameters->getParameters() : nullptr;
  const auto texts = xnew<xstringsequence>();
  for (const auto& parameter : parametersIn(set)) {
    std::string text;
    appendTagged(text, kNameTag, nameOfParameter(*parameter).c_str());
    appendValue(text, parameter->getValue());
    texts->append(text.c_str());
  }
  return texts->getarraysize() > 0 ? texts : nullptr;
}

xrchandle<ND_SystemParameters_J03> readSystemParameters(const xrchandle<xstringsequence>& texts) {
  if (!xisobject(texts.get()) || texts->getarraysize() == 0) return nullptr;
  const auto list = xnew<ND_ParamArray>();
  for (const xstring& text : texts->copyElements()) {
    const auto parameter = readParameter(text.c_str());
    if (!parameter.isNull()) list->append(parameter);
  }
  return xnew<ND_SystemParameters_J03_i>(xnew<ND_ParamSet_J03_i>(list));
}
