// Start and end of the plug-in, releases and languages.

#include "host/standin/serve.h"
#include "host/standin/session.h"

using namespace host;

void host::readRelease(JsonObject& json) {
  session.release = json.get("release", session.release);
  session.build = json.get("build", session.build);
  session.dateCode = json.get("datecode", session.dateCode);
  session.locale = json.get("locale", session.locale);
}

namespace serve {

int ZemToolkitUnicodeencodingIsEnabled(int* enabled) {
  *enabled = 1;
  return ZEM_TK_NO_ERROR;
}

int ZemUIResourcepathStore(const char16_t*) { return ZEM_TK_NO_ERROR; }

int zemdev_pass_version_info(int) { return 1; }

int ZemRunmodeGet(int* mode) {
  *mode = 0;
  return ZEM_TK_NO_ERROR;
}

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

int ZemMdlLocaleGet(ZemMdl, int* locale) { return ZemSessionLocaleGet(locale); }

}  // namespace serve
