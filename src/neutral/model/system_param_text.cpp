#include "neutral/model/system_param_text.h"

#include "neutral/model/elements.h"
#include "neutral/model/parameters.h"
#include "neutral/model/values.h"
#include "platform/plat/lasting.h"

namespace {

constexpr std::pair<char, std::string_view> kEntities[] = {
    {'<', "&lt;"}, {'>', "&gt;"}, {'&', "&amp;"}};
constexpr char kNameTag[] = "N", kValueTag[] = "V";

xrchandle<ND_ParameterDef_J03> definitionOf(const xstring& name,
                                            const xrchandle<ND_ParameAccessTbl>& access,
                                            xint valueType) {
  constexpr xint kReadFromText = 2;  // owner of the definitions
  return makeParameterDefJ03(name, name, kReadFromText, access, valueType, nullptr, nullptr, true);
}

}  // namespace

// ---- Elements

void appendEscaped(xstring& output, std::string_view text) {
  std::string escaped;
  for (const char character : text) {
    const auto* entity = std::find_if(std::begin(kEntities), std::end(kEntities),
                                      [&](const auto& e) { return e.first == character; });
    if (entity != std::end(kEntities)) {
      escaped += entity->second;
    } else {
      escaped += character;
    }
  }
  output += escaped.c_str();
}

void appendTagged(xstring& output, const char* tag, std::string_view text) {
  output += ("<" + std::string(tag) + ">").c_str();
  appendEscaped(output, text);
  output += ("</" + std::string(tag) + ">").c_str();
}

bool unescapeText(std::string_view& input, xstring& text) {
  std::string result;
  while (!input.empty()) {
    const auto* entity = std::find_if(std::begin(kEntities), std::end(kEntities),
                                      [&](const auto& e) { return input.starts_with(e.second); });
    const bool isEntity = entity != std::end(kEntities);
    result += isEntity ? entity->first : input[0];
    input.remove_prefix(isEntity ? entity->second.size() : 1);
  }
  text = result.c_str();
  return true;
}

bool readTagged(std::string_view& input, xstring& tag, xstring& text) {
  const size_t tagEnd = input.find('>');
  if (!input.starts_with('<') || tagEnd == input.npos || tagEnd == 1) return false;
  const std::string name(input.substr(1, tagEnd - 1)), end = "</" + name + ">";
  tag = name.c_str();
  const size_t begin = tagEnd + 1, length = input.substr(begin).find(end);
  if (length == input.npos) return true;
  std::string_view content = input.substr(begin, length);
  input.remove_prefix(begin + length + end.size());
  return unescapeText(content, text);
}

// ---- Single parameters

void writeParamName(xstring& output, const xrchandle<ND_ParameterDef_J03>& definition) {
  const xstring name = xisobject(definition.get()) ? definition->getTarnName() : xstring();
  appendTagged(output, kNameTag, name.c_str());
}

void writeParamValue(xstring& output, const xrchandle<ND_Value_J03>& value) {
  if (const auto text = ndSimpleValue(value, ND_STRING); !text.isNull()) {
    appendTagged(output, kValueTag, text->getString().c_str());
  } else if (const auto truth = ndSimpleValue(value, ND_BOOL);
             !truth.isNull() && truth->getBool() != xboolNil) {
    appendTagged(output, kValueTag, truth->getBool() ? "1" : "0");
  }
}

void writeParameter(xstring& output, const xrchandle<ND_Parameter_J03>& parameter) {
  if (!xisobject(parameter.get())) return;
  writeParamName(output, parameter->getDefinition());
  writeParamValue(output, parameter->getValue());
}

bool readParamName(std::string_view& input, xrchandle<ND_ParameterDef_J03>& definition) {
  static plat::Lasting<xrchandle<ND_ParameAccessTbl>> access([] {
    const auto table = xnew<ND_ParameAccessTbl>();
    table->put("1", 1);
    return xrchandle<ND_ParameAccessTbl>(table);
  });
  xstring tag, name;
  if (!readTagged(input, tag, name) || !(tag == kNameTag) || name.IsEmpty()) return false;
  definition = definitionOf(name, *access, ND_STRING);
  return true;
}

bool readParamValue(std::string_view& input, xrchandle<ND_Value_J03>& value) {
  xstring tag, text;
  if (!readTagged(input, tag, text) || !(tag == kValueTag)) return false;
  const auto content = xnew<ND_SimpleValue_J03_i>();
  content->setString(text);
  const auto made = xnew<ND_Value_J03_i>();
  made->setValue(content);
  value = made;
  return true;
}

bool readParameter(std::string_view& input, xrchandle<ND_Parameter_J03>& parameter) {
  xrchandle<ND_ParameterDef_J03> definition;
  xrchandle<ND_Value_J03> value;
  if (!readParamName(input, definition) || !readParamValue(input, value)) return false;
  if (definition->getDBName() == kModified) {
    const auto truth = xnew<ND_SimpleValue_J03_i>();
    truth->setBool(value->getValue()->getString() == "1");
    const auto made = xnew<ND_Value_J03_i>();
    made->setValue(truth);
    value = made;
    definition = definitionOf(definition->getTarnName(), definition->getAccessTbl(), ND_BOOL);
  }
  parameter = xnew<ND_Parameter_J03_i>(value, definition);
  return true;
}

// ---- A whole set

xrchandle<xstringsequence> writeSystemParameters(
    const xrchandle<ND_SystemParameters_J03>& parameters) {
  const auto set = xisobject(parameters.get()) ? parameters->getParameters() : nullptr;
  const auto texts = xnew<xstringsequence>();
  for (const auto& parameter : parametersIn(set)) {
    xstring text;
    writeParameter(text, parameter);
    texts->append(text);
  }
  return texts->getarraysize() > 0 ? texts : nullptr;
}

xrchandle<ND_SystemParameters_J03> readSystemParameters(const xrchandle<xstringsequence>& texts) {
  if (!xisobject(texts.get()) || texts->getarraysize() == 0) return nullptr;
  const auto list = xnew<ND_ParamArray>();
  for (const xstring& text : texts->copyElements()) {
    std::string_view input = text.c_str();
    xrchandle<ND_Parameter_J03> parameter;
    if (readParameter(input, parameter)) list->append(parameter);
  }
  return xnew<ND_SystemParameters_J03_i>(xnew<ND_ParamSet_J03_i>(list));
}
