/*
 * Searches a text with a regular expression object that the recipe keeps between calls. The
 * pattern is compiled again on each call, so patterns may alternate freely.
 */
#include "foundation/drcp/pattern.h"

#include <cstring>

#include "foundation/dpg/error.h"
#include "foundation/dpg/regex.h"
#include "foundation/drcp/recipe.h"

bool drcpPatternFind(drcpFile* recipe, const char* pattern, const char* text, int32_t from,
                     drcpMatch* match) {
  // Created at the first search and freed by drcpFileClose. drcpFileCopy resets the pointer, so
  // two recipes don't share one object.
  if (!recipe->expression) recipe->expression = new meRegex;
  meRegex* expression = recipe->expression;
  const int status = meRegexComp(expression, pattern, 0);
  if (status != ME_REGEX_OK) {
    if (!recipe->patternWarning) {
      recipe->patternWarning = true;
      dpgError(10012, 1, "Wrong regular expression [%s] (%d) in recipe [%s]\n", pattern, status,
               recipe->fileName);
    }
    return false;
  }
  const int32_t length = static_cast<int32_t>(strlen(text));
  if (!meRegexExec(expression, text, length, from, length,
                   ME_REGEX_BUFFER_START | ME_REGEX_BUFFER_END)) {
    return false;
  }
  *match = {expression->groups[0].start, expression->groups[0].end};
  return true;
}
