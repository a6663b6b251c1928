// Compares the table of settings with the code that reads them and with the documentation.
#include "foundation/drcp/settings_table.h"

#include <gtest/gtest.h>

#include <filesystem>
#include <fstream>
#include <set>
#include <sstream>
#include <string>

#include "foundation/drcp/recipe_private.h"
#include "foundation/dreg/registry.h"

namespace {

namespace fs = std::filesystem;

// PROJECT has to expand to the path of the project's folder. The tests look below it for src, docs
// and installation.
const fs::path kRoot = PROJECT;

// This text and kBesideModel go into the page unchanged, so after an edit here docs/recipes.md has
// to be renewed. The text can't contain ')' directly before '"', which would end the raw string.
constexpr char kIntroduction[] = R"(# Recipes

A recipe says what is converted, how finely, and what the files are called. It is a text file with one setting a line:

```
file=tarn2ks-rcp
ver=5
adapter/dglTolMax=0.1
adapter/outputLink=1
```

`./convert MODEL DIRECTORY my.rcp` uses it. It names only what differs from the installed recipe, `installation/recipe/tarn2ks.ksr`. Lines that begin with `;` are comments. The first two lines say that it is a recipe, and for which version of the settings: 5, or `*` for any; a recipe with another version is refused as out of date. The message then asks for `rcpedit`, a program that isn't here: compare the recipe's settings with this page and write `ver=5`. No blank may stand before the `=`. The settings stand below `adapter/` unless a section says something else; capitals don't matter. Switches are 1 for yes and 0 for no, and fractions have a point (`0.5`). A warning names what a recipe asks for in vain: settings that don't exist, that can't have the value, or that no job heeds yet.

A job takes one recipe. To combine several, write one that includes them:

```
file=tarn2ks-rcp
ver=5
#include=${KSTEL_HOME}/recipe/levels.rcp
#include=${KSTEL_HOME}/recipe/exact.rcp
adapter/dglTolMax=0.1
```

`#include=` reads another file as if its lines stood there. Where two lines give the same setting a value, the later one counts. `${NAME}` stands for an environment variable: `KSTEL_HOME` is the folder `installation`, where the installed recipes are. A name that doesn't begin with `/` is looked for in the folder from which the job is started.
)";

constexpr char kBesideModel[] = R"(
## Recipes beside a model

A recipe with the name `kstel_overlay_recipe.rcp` in a model's folder holds for all models there. Since it may have come along with them, it can't choose files, folders or programs. Ignored there, with a warning:
)";

// A file that can't be opened reads as "", so a missing page counts as out of date.
std::string read(const fs::path& path) {
  std::ostringstream contents;
  contents << std::ifstream(path).rdbuf();
  return contents.str();
}

// The table's own text goes first. Kinds without a case, such as DRCP_AMOUNT or DRCP_CHOICE, come
// out as "text" when the table gives them no values.
std::string valuesOf(const drcpSetting& setting) {
  if (*setting.values) return setting.values;
  switch (setting.kind) {
    case DRCP_SWITCH:
      return "0, 1";
    case DRCP_NUMBER:
      return "a number";
    case DRCP_FILE:
      return "a file";
    case DRCP_FOLDER:
      return "a folder";
    case DRCP_PROGRAM:
      return "a program";
    default:
      return "text";
  }
}

// Returns the default of a setting as the page shows it. The installed recipe goes before the
// table. A setting such as "attrFlag/*" stands for several, and the recipe may set some of them.
std::string defaultOf(const drcpSetting& setting, dregNode* installed) {
  const std::string name = setting.name;
  if (!name.ends_with("/*")) return drcpNodeText(installed, setting.name, setting.byDefault);
  std::string text = setting.byDefault;
  const dregNode* several = drcpNodeFind(installed, name.substr(0, name.size() - 2).c_str());
  for (const dregValue* one = several ? several->firstValue : nullptr; one; one = one->next) {
    text += std::string(", but ") + one->string + " for `" + one->name + "`";
  }
  return text;
}

// Relies on the table's order: a group starts a new Markdown table and sets the node for the
// settings after it.
std::string page() {
  dregNode* installed = dregOpen(nullptr, (kRoot / "installation/recipe/tarn2ks.ksr").c_str());
  std::ostringstream page;
  std::string ignored, node;
  page << kIntroduction;
  for (const drcpSetting& setting : drcpSettings()) {
    if (setting.kind == DRCP_GROUP) {
      node = setting.values;
      page << "\n## " << setting.name << "\n\n";
      if (*setting.meaning) page << setting.meaning << "\n\n";
      page << "| setting | values | default | meaning |\n|---|---|---|---|\n";
      continue;
    }
    // Settings such as "ver" belong to a group with an empty node. They are looked up below
    // "none", so the top level of the installed recipe isn't consulted for them.
    dregNode* values = drcpNodeFind(installed, node.empty() ? "none" : node.c_str());
    page << "| `" << setting.name << "` | " << valuesOf(setting) << " | "
         << defaultOf(setting, values) << " | " << setting.meaning << " |\n";
    // Relies on the order in drcpKind, where these kinds come last. A kind added after them would
    // be listed as ignored too.
    if (setting.kind >= DRCP_FILE) {
      ignored += (ignored.empty() ? "`" : ", `") + std::string(setting.name) + "`";
    }
  }
  page << kBesideModel << ignored << ".\n";
  dregClose(installed);
  return page.str();
}

}  // namespace

// Leaves the documentation itself alone: a page that differs is written to the current folder, and
// the failure shows the command that copies it.
TEST(drcpSettings, ThePageForPeopleSaysWhatTheTableSays) {
  const std::string now = page();
  const fs::path place = kRoot / "docs/recipes.md";
  if (read(place) == now) return;
  std::ofstream("recipes.md") << now;
  ADD_FAILURE() << "The page is out of date. To renew it:\n  cp " << fs::absolute("recipes.md")
                << " " << place;
}

// Settings that aren't in the table don't compile (key.h). This test finds settings in the table
// that no code reads.
TEST(drcpSettings, EachOneIsReadSomewhere) {
  std::set<std::string> texts;
  for (const auto& entry : fs::recursive_directory_iterator(kRoot / "src")) {
    const std::string file = entry.path().filename();
    // A setting that only a test names would otherwise seem to be read. settings.inc isn't
    // searched either, since each name would be found in its own row.
    const bool isCode = file.ends_with(".cpp") && !file.ends_with("_test.cpp");
    if (!isCode && file != "formats.inc") continue;  // dvfFormatRelease reads those of formats
    std::istringstream parts(read(entry.path()));
    // Cutting at each quote yields the contents of string literals, and also the code between
    // them. A name has to equal a whole piece to count.
    for (std::string part; std::getline(parts, part, '"');) texts.insert(part);
  }
  for (const drcpSetting& setting : drcpSettings()) {
    const std::string name = setting.name;
    // "srcPath/#" counts as read where "srcPath" is a piece. A name without '/', such as
    // "lodDist#", has to occur in full, with its '#'.
    const bool isRead = texts.contains(name) || texts.contains(name.substr(0, name.find('/')));
    EXPECT_TRUE(setting.kind == DRCP_GROUP || isRead) << name;
  }
}

TEST(drcpSettings, AreFoundByTheirPaths) {
  // A '#' takes all digits in a row, so in "1x" the x is left over and nothing is found. A '*'
  // takes at least one character and may run past a '/': "filter/a/b" is found, "filter/" isn't.
  const struct {
    const char* path;
    const char* name;  // null: there is no such setting
  } cases[] = {
      {"adapter/outputShape", "outputShape"},
      {"ADAPTER/OUTPUTshape", "outputShape"},
      {"outputShape", nullptr},
      {"adapter/outputShapes", nullptr},
      {"adapter/srcPath/12", "srcPath/#"},
      {"adapter/srcPath/", nullptr},
      {"adapter/srcPath/1x", nullptr},
      {"lod/my own/lodDist3", "lodDist#"},
      {"lod//lodDist3", nullptr},
      {"filter/a/b", "filter/*"},
      {"filter/", nullptr},
      {"ver", "ver"},
      {"", nullptr},
      {"adapter", nullptr},
  };
  for (const auto& c : cases) {
    const drcpSetting* found = drcpSettingFind(c.path);
    EXPECT_STREQ(found ? found->name : nullptr, c.name) << c.path;
  }
}
