// Start and end of the plug-in, releases and languages.

#include <cstdlib>

#include "host/standin/serve.h"
#include "host/standin/session.h"
#include "platform/plat/text.h"

using namespace host;

namespace {

struct Locale {
  std::optional<int> code;  // nothing: the session's locale
};

}  // namespace

void host::readRelease(JsonObject& json) {
  // Each key falls back to the value that the session has already, so a file that gives only some
  // of them leaves the others alone.
  session.release = json.get("release", session.release);
  session.build = json.get("build", session.build);
  session.dateCode = json.get("datecode", session.dateCode);
  session.locale = json.get("locale", session.locale);
  session.runMode = json.get("runmode", session.runMode);
  // The keys of a JSON object are texts, so the locale codes are converted to numbers here. A text
  // that doesn't begin with a number gives 0. Entries are added or replaced, and languages from an
  // earlier call stay.
  for (auto& [code, language] : json.get<std::map<std::string, std::string>>("locales", {})) {
    session.languages[atoi(code.c_str())] = language;
  }
}

void host::readLocale(JsonObject& json, Model* model) {
  model->record<Locale>().code = json.getIf<int>("locale");
}

namespace serve {

int ZemToolkitUnicodeencodingIsEnabled(int* enabled) {
  *enabled = 1;
  return ZEM_TK_NO_ERROR;
}

int ZemUIResourcepathStore(const char16_t* directory) {
  session.resourceDirectory = plat::ToUtf8(directory);
  return ZEM_TK_NO_ERROR;
}

int zemdev_pass_version_info(int) { return 1; }

int ZemRunmodeGet(int* mode) { return answer(session.runMode, mode); }

int ZemHostDisplayversionGet(char** version) {
  *version = handOutText(session.release);
  return ZEM_TK_NO_ERROR;
}

int ZemHostDisplaydatecodeGet(char** dateCode) {
  *dateCode = handOutText(session.dateCode);
  return ZEM_TK_NO_ERROR;
}

int ZemUndoclearBypassInitialize() { return ZEM_TK_NO_ERROR; }

int ZemSessionLocaleGet(int* locale) {
  *locale = session.locale;
  return ZEM_TK_NO_ERROR;
}

int ZemMdlLocaleGet(ZemMdl model, int* locale) {
  // The fallback is looked up at each call and not stored in the model, so a model without a
  // locale of its own follows a later change of session.locale.
  return answer(modelOf(model)->record<Locale>().code.value_or(session.locale), locale);
}

int ZemLocaleLangVariableGet(int locale, char** value) {
  const std::string* language = lookUp(session.languages, locale);
  // An unknown code leaves `value` untouched.
  if (!language) return ZEM_TK_E_NOT_FOUND;
  *value = handOutText(*language);
  return ZEM_TK_NO_ERROR;
}

}  // namespace serve
