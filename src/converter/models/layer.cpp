#include "converter/models/layer.h"

#include <cstdlib>
#include <initializer_list>
#include <string>

#include "converter/entry/file.h"
#include "converter/entry/host.h"
#include "converter/entry/monitor.h"
#include "converter/entry/names.h"
#include "foundation/dpg/error.h"
#include "foundation/dpg/text.h"

namespace {

bool getOption(const dtarnModel* model, const char16_t* option, std::string* value) {
  char16_t line[ZEM_LINE_SIZE] = {};
  if (ZemMdlDetailOptionGet(model->model, option, line) != 0) return false;
  *value = dtarnNarrow(line);
  return true;
}

double getNumber(const dtarnModel* model, const char16_t* option, double defaultValue) {
  std::string value;
  return getOption(model, option, &value) ? atof(value.c_str()) : defaultValue;
}

// The place of the first name that begins with `value` in any case; -1 for none. An empty value
// stands at the beginning of every name.
int findName(const std::string& value, std::initializer_list<const char*> names) {
  int index = 0;
  for (const char* name : names) {
    if (dpgStrnicmp(value.c_str(), name, value.size()) == 0) return index;
    index++;
  }
  return -1;
}

}  // namespace

void dtarnModelGetDetailOptions(dtarnFile* job) {
  dtarnModel* model = job->model;
  std::string value;
  const int style =
      getOption(model, u"arrow_style", &value) ? findName(value, {"CLOSED", "OPEN", "FILLED"}) : 0;
  model->arrowStyle = style > 0 ? style : 0;
  model->arrowLengthRatio = getNumber(model, u"arrow_length_ratio", 0.6);
  model->arrowWidthRatio = getNumber(model, u"arrow_width_ratio", 0.1998);
  model->dotDiameterRatio = getNumber(model, u"dot_diameter_ratio", 0.1998);

  model->symbolFont = 0;
  if (getOption(model, u"symbols_font", &value)) {
    model->symbolFont = findName(value, {"ASME", "ISO"}) + 1;
    dpgMonitor(DPG_MONITOR_APPLICATION, DTARN_MONITOR_DETAIL,
               "Detail symbol font options %s, Lumo adapter symbol font [%d]\n", value.c_str(),
               model->symbolFont);
  } else {
    dpgWarning(2, "ZemMdlDetailOptionGet Failed for symbols_font, Lumo adapter symbol font [%d]\n",
               model->symbolFont);
  }
}
