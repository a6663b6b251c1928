/*
 * Converts a small three-sheet drawing through a simulated host and checks the files written, the
 * sheets listed in the structure file, and the models that the drawing brings along. The fixture
 * puts its own function in front of the structure writer, which notes sheets and states in static
 * lists and then calls the real writer. A test sets a recipe, calls convert(), and compares the
 * output folder, those lists and the messages. Tests that make host functions fail must undo this
 * before the next case, since the simulated host keeps its state between conversions.
 */
#include "converter/drawings/drawing.h"

#include <filesystem>
#include <set>

#include "converter/models/test_convert.h"
#include "foundation/dpg/directory.h"
#include "foundation/dpg/memory.h"
#include "structure/dvf/assembly/alt_rep.h"
#include "structure/dvf/assembly/viewable.h"
#include "structure/dvf/states/pmi_state.h"
#include "structure/dvf/states/state.h"
#include "structure/dvf/states/state_item.h"
#include "structure/dvf/states/state_node.h"

using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;
using testing::StartsWith;

namespace {

namespace fs = std::filesystem;

class Drawings : public ConvertTest {
 protected:
  // The original writer is kept twice: in the member, for the destructor, and in the static
  // `write`, because noteDrawings is a plain function without an object. The sheets differ in
  // unit, and PARTS is the only one taller than it is wide, so it is the one that plots may turn.
  Drawings() : structureWriter_(std::exchange(dvfWriters.edV3d, noteDrawings)) {
    write = structureWriter_;
    model("wedge.prt", kWedge);
    model("plan.drw", R"({"models": ["wedge.prt"],
      "sheets": [{"name": "VIEWS", "size": 9, "width": 420, "height": 297},
                 {"name": "PARTS", "size": 99, "width": 30, "height": 60, "unit": "cm"},
                 {"name": "NOTES", "size": 5, "width": 11, "height": 8.5, "unit": "in"}],
      "beside": ["logo.tif", "plan_sheet__out.log.1"]})");
  }
  // The table of writers is global, so without this later tests would still run noteDrawings.
  ~Drawings() override { dvfWriters.edV3d = structureWriter_; }

  static void want(const std::string& settings) { recipe("adapter/outputDrawing=1\n" + settings); }

  // Hides the base class's function of the same name. The output folder is emptied first, so
  // files() shows the results of the last conversion only, and `drawings` doesn't grow from one to
  // the next.
  int convert() {
    drawings.clear();
    fs::remove_all(folder.path + "output");
    fs::create_directory(folder.path + "output");
    return ConvertTest::convert("plan.drw");
  }

  // Leaves out the .kss files, so that tests compare only the drawing files. The map sorts by
  // name, which gives fileNames() a fixed order whatever order the directory is read in.
  static std::map<std::string, std::string> files() {
    std::map<std::string, std::string> found;
    for (const auto& entry : fs::directory_iterator(folder.path + "output")) {
      const std::string name = entry.path().filename();
      if (!name.ends_with(".kss")) found[name] = folder.read("output/" + name);
    }
    return found;
  }
  static std::vector<std::string> fileNames() {
    std::vector<std::string> names;
    for (const auto& [name, text] : files()) names.push_back(name);
    return names;
  }

  // Drawings in the structure file, as "FILE: SHEET paper orientation (width x height unit)".
  static inline std::vector<std::string> drawings;
  // The states of all models with the annotations that they show, and the reduced shapes of parts.
  static inline std::vector<std::string> states;

 private:
  // Walks all nodes of the libraries and writes one text for each finding: "wedge.prt as LIGHT"
  // for a reduced shape, "TOP" for a state, and "TOP shows N5" for an annotation in it. The list
  // is cleared on each call, so it describes the last structure file written.
  static void noteStates(const dvfFile* file) {
    states.clear();
    dvfAssemblyIter iter;
    dvfAssemblyIterInit(&iter, file->libraries);
    for (const dvfAssembly* node = file->libraries; node; node = dvfAssemblyIterNext(&iter)) {
      const dvfAssemblyDetails& details = dvfAssemblyDetailsGet(node);
      for (const auto* shape = details.altReps; shape; shape = shape->next) {
        states.push_back(std::string(node->name) + " as " + shape->name);
      }
      for (const auto* item = details.stateItems; item; item = item->next) {
        states.push_back(item->name);
        const dvfStateNode* entry = item->group->states->nodes.first;
        for (; entry; entry = dvfStateNodeNext(entry)) {
          const auto* shown = dvfStateNodeDetailsGet(entry).annotations;
          for (; shown; shown = shown->next) {
            states.push_back(std::string(item->name) + " shows " + shown->name);
          }
        }
      }
    }
  }

  // Stands in for the structure writer. It takes its notes first and then returns the real
  // writer's result, so a failure there still reaches the conversion.
  static int noteDrawings(dvfFile* file) {
    noteStates(file);
    const auto* all = dvfAssemblyDetailsGet(file->rootDefinition).viewables;
    for (const dvfViewable* drawing = all; drawing; drawing = drawing->next) {
      std::string text = std::string(drawing->fileName) + ":";
      // The dots show that a drawing is spread over several files: the first file has them only at
      // the end, the last only at the start, and one in the middle on both sides. A file that
      // holds all sheets has none.
      if (dvfViewableGetNotFirst(drawing)) text += " ...";
      for (const dvfSheet* s = dvfViewableFirstSheet(drawing); s; s = s->next) {
        char line[80];
        // A sheet text of 80 characters or more is cut, not written past the buffer.
        snprintf(line, sizeof line, " %s %d %d (%gx%g %d)", s->name, s->paperSize, s->orientation,
                 s->width, s->height, s->unit);
        text += line;
      }
      if (dvfViewableGetNotLast(drawing)) text += " ...";
      drawings.push_back(text);
    }
    return write(file);
  }

  static inline dvfFinishStep write;
  dvfFinishStep structureWriter_;
};

// Reads the plot back as one text, a part for each sheet, and compares it with the table. With its
// own paper size, PARTS changes from 30 by 60 cm to 300 by 600 mm, while NOTES stays in inches.
// The last case shows that rotateHPGLDrawing has no effect unless drawingKeepSize is set too:
// PARTS is still turned.
TEST_F(Drawings, ArePlottedIntoOneFile) {
  const struct {
    const char* name;
    const char* settings;
    const char* plot;
  } cases[] = {
      {"the recipe's paper", "",
       "VIEWS paper 100 600 600, RO90 PARTS paper 100 600 600, NOTES paper 100 600 600"},
      {"their own paper", "adapter/drawingKeepSize=1\n",
       "VIEWS paper 99 420 297, RO90 PARTS paper 99 300 600, NOTES paper 100 11 8.5"},
      {"without turning them", "adapter/drawingKeepSize=1\nadapter/rotateHPGLDrawing=1\n",
       "VIEWS paper 99 420 297, PARTS paper 99 300 600, NOTES paper 100 11 8.5"},
      {"without knowing how they lie", "adapter/rotateHPGLDrawing=1\n",
       "VIEWS paper 100 600 600, RO90 PARTS paper 100 600 600, NOTES paper 100 600 600"},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    want(c.settings);
    ASSERT_EQ(convert(), 0) << messages_;
    ASSERT_THAT(fileNames(), ElementsAre("plan.plt"));
    std::string plot;
    const std::string text = files()["plan.plt"];
    EXPECT_THAT(text, HasSubstr("PU6321,1782;PD10479,1782;")) << "the lower edge of the wedge";
    // Each page ends with "PG;", so the text between two of them is one sheet. The step of 3 skips
    // the mark itself, and anything after the last mark is ignored.
    for (size_t at = 0, end; (end = text.find("PG;", at)) != std::string::npos; at = end + 3) {
      const std::string sheet = text.substr(at, end - at);
      EXPECT_THAT(sheet, StartsWith("IN;"));
      // Returns what stands between the first `start` and the next `stop`; `start` must occur in
      // the sheet. The label after LB ends with the character 3, HPGL's usual terminator, and the
      // comment after CO stands in quotes.
      const auto between = [&](const char* start, char stop) {
        const size_t from = sheet.find(start) + strlen(start);
        return sheet.substr(from, sheet.find(stop, from) - from);
      };
      plot += plot.empty() ? "" : ", ";
      if (sheet.find("RO90;") != std::string::npos) plot += "RO90 ";
      plot += between("LB", '\x03') + " " + between("CO\"", '"');
    }
    EXPECT_EQ(plot, c.plot);
    // The same in all four cases: the structure file describes the sheets of the drawing, not the
    // paper or the rotation of the plot.
    EXPECT_THAT(drawings, ElementsAre("plan.plt: VIEWS 9 1 (0x0 0) PARTS 1 2 (30x60 6)"
                                      " NOTES 13 1 (0x0 0)"));
  }
}

TEST_F(Drawings, ShowNothingThatIsSuppressed) {
  want("");
  EXPECT_EQ(convert(), 0) << messages_;
  const std::string plot = files()["plan.plt"];
  std::string part = kWedge;
  // The inserted text starts with "}" and leaves its own object open, so that the brace already
  // there closes it. The solid goes in before the last brace, as a member of the whole model, and
  // belongs to the suppressed feature 6. The plot must stay identical to the one made without
  // them.
  part.insert(part.find("}]"), R"(}, {"id": 6, "type": 917, "suppressed": true)");
  part.insert(part.rfind('}'),
              R"(, "solids": [{"id": 30, "feature": 6, "at": [90, 0, 0], "box": [9, 9, 9]}])");
  model("wedge.prt", part);
  EXPECT_EQ(convert(), 0) << messages_;
  EXPECT_EQ(files()["plan.plt"], plot);
}

// The plotter's configuration also contains a file name, which must not be used.
TEST_F(Drawings, AreAlsoPlottedAsAPlotterIsSetUp) {
  host::readSession(folder.write("plotters.json", R"({"plotters": ["BIG"]})"));
  want("adapter/plotter=BIG\n");
  EXPECT_EQ(convert(), 0) << messages_;
  EXPECT_THAT(files()["plan.plt"], testing::AllOf(HasSubstr("VIEWS"), HasSubstr("NOTES")));
  // The session outlives this test, so the list of plotters is emptied again.
  host::readSession(folder.write("plotters.json", R"({"plotters": []})"));
}

// Checks the PDF export first, which puts all sheets into one file, and then the three formats
// that need a file for each sheet.
TEST_F(Drawings, AreExportedByTheHost) {
  want(
      "adapter/outputDXFDrawing=4\nadapter/pdfFontControl=3\nadapter/pdfHiddenLines=1\n"
      "adapter/pdfSaveControl=1\n");
  ASSERT_EQ(convert(), 0) << messages_;
  EXPECT_THAT(fileNames(), ElementsAre("plan.pdf"));
  const std::string pdf = files()["plan.pdf"];
  EXPECT_THAT(pdf, StartsWith("%PDF-"));
  // The simulated host writes the options it was given into the PDF. The first text spans three
  // lines, so it also checks that these options follow one another in this order.
  for (const char* option : {"number 45 = 0\n% number 0 = 2\n% flag 3 = 1\n", "number 2 = 0\n",
                             "number 4 = 300\n", "flag 5 = 0\n", "flag 25 = 1\n"}) {
    EXPECT_THAT(pdf, HasSubstr(option));
  }
  EXPECT_THAT(drawings, ElementsAre(HasSubstr("VIEWS")));

  const struct {
    const char* format;
    const char* extension;
    const char* arguments;
  } cases[] = {{"1", "dxf", ""}, {"2", "cgm", " 2 4"}, {"3", "dwg", ""}};
  for (const auto& c : cases) {
    SCOPED_TRACE(c.extension);
    want(std::string("adapter/outputDXFDrawing=") + c.format + "\n");
    ASSERT_EQ(convert(), 0) << messages_;
    const std::string ending = std::string(".") + c.extension;
    // The first sheet's file has no number and the others end in _2 and _3. A superset is enough
    // here, because files other than the sheets, such as logo.tif, may also arrive.
    EXPECT_THAT(fileNames(),
                testing::IsSupersetOf({"logo.tif", ("plan" + ending).c_str(),
                                       ("plan_2" + ending).c_str(), ("plan_3" + ending).c_str()}));
    // The contents name the drawing, the sheet and the export arguments, of which only CGM has
    // some.
    EXPECT_EQ(files()["plan_2" + ending], std::string("plan.drw PARTS") + c.arguments);
    EXPECT_THAT(drawings, ElementsAre("plan" + ending + ": VIEWS 9 1 (0x0 0) ...",
                                      "plan_2" + ending + ": ... PARTS 1 2 (30x60 6) ...",
                                      "plan_3" + ending + ": ... NOTES 13 1 (0x0 0)"));
  }
  // Looks at the last conversion only, the one to DWG, as convert() empties the folder each time.
  for (const auto& [name, text] : files()) EXPECT_FALSE(name.ends_with(".log.1"));
}

TEST_F(Drawings, NameTheirSheetsInAnyLanguage) {
  // The first name fits into Windows-1252, where Ä is the byte C4, and its unpaired bracket must
  // be escaped in a PDF string. The second doesn't fit, so it is written as hexadecimal UTF-16 in
  // another font: 6B63, 9762 and 56F3 are its three characters.
  model("plan.drw", R"({"models": ["wedge.prt"],
    "sheets": [{"name": "ÄNSICHT (A", "size": 9, "width": 420, "height": 297},
               {"name": "正面図", "size": 9, "width": 420, "height": 297}]})");
  want("adapter/outputDXFDrawing=4\n");
  ASSERT_EQ(convert(), 0) << messages_;
  const std::string pdf = files()["plan.pdf"];
  EXPECT_THAT(pdf, HasSubstr("/F 24 Tf 30 30 Td (\xC4NSICHT \\(A) Tj")) << "in Windows-1252";
  EXPECT_THAT(pdf, HasSubstr("/G 24 Tf 30 30 Td <6B63976256F3> Tj")) << "in UTF-16";
}

TEST_F(Drawings, BringTheirModels) {
  recipe("adapter/convDrawingModels=1\n");
  EXPECT_EQ(convert(), 0) << messages_;
  EXPECT_EQ(shapeCount(), 1) << messages_;

  // Missing models are reported as an error, but the conversion of the drawing itself goes on and
  // still returns 0.
  fail("ZemDrawingSolidsCollect", ZEM_TK_GENERAL_ERROR);
  EXPECT_EQ(convert(), 0) << messages_;
  EXPECT_THAT(messages_, HasSubstr("The models that PLAN.DRW shows are missing (err = -1)"));
  repair();

  // With neither sheets nor models asked for, nothing is left to convert. That is a warning and
  // not a failure.
  recipe("");
  EXPECT_EQ(convert(), 0) << messages_;
  EXPECT_THAT(messages_, HasSubstr("Warning: The sheets of PLAN.DRW are left out"));
}

// Components are converted without states. So a model that is also a component of another one must
// be converted first, and the other one's states must still reach all that is in it.
TEST_F(Drawings, BringTheStatesOfTheirModels) {
  model("wedge.prt", R"({"points": [[0, 0, 0], [10, 0, 0], [0, 20, 0]],
    "faces": [{"id": 11, "corners": [0, 1, 2]}], "notes": [{"id": 5, "lines": ["M6"]}],
    "representations": [{"id": 3, "name": "LIGHT", "changes": {"notes": []}}]})");
  model("pair.asm", R"({"components": [{"id": 7, "model": "wedge.prt"}],
    "combined": [{"id": 1, "name": "PAIR"}]})");
  model("top.asm", R"({"components": [{"id": 41, "model": "pair.asm"}],
    "representations": [{"id": 2, "name": "FAR", "rules": {"41/7": {"representation": "LIGHT"}}}],
    "combined": [{"id": 1, "name": "TOP", "annotations": {"41/7 note 5": true}}]})");
  // Names top.asm first on purpose. It contains two different models and pair.asm only one, so
  // sorting by these counts must put pair.asm first; otherwise its state PAIR would be lost.
  model("plan.drw", R"({"models": ["top.asm", "pair.asm"],
    "sheets": [{"name": "VIEWS", "size": 9, "width": 420, "height": 297}]})");
  // The models are counted and sorted only when author states are on.
  recipe("adapter/convDrawingModels=1\nadapter/outputAuthorState=1\n");
  EXPECT_EQ(convert(), 0) << messages_;
  // LIGHT comes from the rule for "41/7", which is the wedge inside pair.asm inside top.asm. N5 is
  // that wedge's note, so both show that the states of TOP and FAR reach through the assembly
  // converted earlier.
  EXPECT_THAT(states, testing::UnorderedElementsAre("PAIR", "FAR", "TOP", "TOP shows N5",
                                                    "wedge.prt as LIGHT"));
}

// The host would load only the newest versions.
TEST_F(Drawings, BringTheVersionsThatTheyShow) {
  const std::string wide = R"({"solids": [{"id": 10, "box": [40, 30, 10]}]})";
  for (const char* name : {"first.prt", "second.prt"}) {
    model(std::string(name) + ".1", kWedge);
    model(std::string(name) + ".2", wide);
  }
  // The current wedge.prt comes first in the drawing, so the two older versions must be moved
  // ahead of it. If version 2 of either were loaded instead, its box would give more than one
  // triangle.
  model("plan.drw", R"({"models": ["wedge.prt", "first.prt.1", "second.prt.1"],
      "sheets": [{"name": "VIEWS", "size": 9, "width": 420, "height": 297}]})");
  recipe("adapter/convDrawingModels=1\n");
  EXPECT_EQ(convert(), 0) << messages_;
  EXPECT_EQ(shapeCount(), 3) << messages_;
  EXPECT_EQ(triangles.size(), 3u);  // one for each wedge
}

// A drawing that yields no file must make the conversion fail with a message, and must not leave a
// partial file behind. The cases cover plotting, PDF and separate sheet files.
TEST_F(Drawings, AreNoSuccessWithoutAFile) {
  const struct {
    const char* function;
    const char* settings;
    const char* message;
  } cases[] = {{"ZemPrintExecute", "", "Failed to plot PLAN.DRW sheet 1\n"},
               {"ZemMdlWindowGet", "", "Failed to plot PLAN.DRW sheet 3\n"},
               {"ZemPDFoptionsAlloc", "adapter/outputDXFDrawing=4\n", " Error:"},
               {"ZemPDFExport", "adapter/outputDXFDrawing=4\n", " Error:"},
               {"ZemOutputFileMdlnameWrite", "adapter/outputDXFDrawing=1\n", "sheet 1 of PLAN.DRW"},
               {"ZemDirectoryChange", "adapter/outputDXFDrawing=1\n", " Error:"}};
  for (const auto& c : cases) {
    SCOPED_TRACE(c.function);
    want(c.settings);
    fail(c.function, ZEM_TK_GENERAL_ERROR);
    EXPECT_EQ(convert(), 1);
    EXPECT_THAT(messages_, HasSubstr(c.message));
    EXPECT_THAT(fileNames(), IsEmpty());
    // Without this, the function would go on failing in the next case.
    repair();
  }
}

// Lets each host function fail once. Then a sheet or the whole drawing is missing, the structure
// file lists only what was written, and the host is left as it was.
TEST_F(Drawings, LeaveTheHostAsItWas) {
  // Temporary files are compared by name before and after each conversion, so that files left
  // there by something else don't count.
  const dpgOwned<char> temporary(dpgTempDirectoryGet());
  const auto leftovers = [&] {
    std::set<std::string> names;
    for (const auto& entry : fs::directory_iterator(temporary.get())) {
      const std::string name = entry.path().filename();
      if (name.starts_with("tarn2ksd")) names.insert(name);
    }
    return names;
  };
  const std::set<std::string> before = leftovers();
  // A value that the conversion wouldn't set by itself, so that the check below notices if the
  // plotter settings aren't put back.
  ZemConfigoptSet(u"PLOT_PEN_FILE", u"mine.pnt");
  const std::string directory = host::session.directory;
  int failed = 0;
  for (const char* format : {"0", "1", "2", "4"}) {
    want(std::string("adapter/outputDXFDrawing=") + format + "\n");
    ASSERT_EQ(convert(), 0) << messages_;
    for (const HostFunctionEntry& entry : host::functionTable()) {
      // The names in the table are two characters longer than those that findFunction takes.
      const std::string name = std::string(entry.name).substr(0, strlen(entry.name) - 2);
      if (!name.starts_with("ZemDrawing") && !name.starts_with("ZemPrint") &&
          !name.starts_with("ZemPDF") && !name.starts_with("ZemOutput")) {
        continue;
      }
      SCOPED_TRACE(name + " in format " + format);
      failed++;
      host::Function* function = host::findFunction(name);
      // One 0 is entered for each call counted so far, followed by the error. After three calls
      // the list is 0, 0, 0, error, so only the next call fails.
      function->answers.assign(function->calls, 0);
      function->answers.push_back(ZEM_TK_GENERAL_ERROR);
      if (convert() == 0) {
        EXPECT_THAT(files(), testing::Not(IsEmpty()));
        std::string text;
        for (const auto& [file, contents] : files()) text += contents;
        // A sheet may be missing from the structure file, but one that is listed must also occur
        // in the contents of some output file.
        for (const char* sheet : {"VIEWS", "PARTS", "NOTES"}) {
          const bool isTold = std::any_of(drawings.begin(), drawings.end(), [&](const auto& told) {
            return told.find(sheet) != std::string::npos;
          });
          if (isTold) { EXPECT_THAT(text, HasSubstr(sheet)); }
        }
      } else {
        EXPECT_THAT(messages_, HasSubstr(" Error:"));
      }
      // Must come before the next function's turn, so that one function at a time fails.
      function->answers.clear();
      // The checks from here on apply whether or not the conversion succeeded.
      EXPECT_EQ(function->held, 0);
      EXPECT_EQ(host::session.directory, directory);
      char16_t penFile[ZEM_PATH_SIZE] = {};
      EXPECT_EQ(ZemConfigoptGet(u"PLOT_PEN_FILE", penFile), 0);
      EXPECT_EQ(std::u16string(penFile), u"mine.pnt");
      EXPECT_EQ(leftovers(), before);
    }
  }
  // Guards the loop itself: if the prefixes above stopped matching, the test would otherwise pass
  // without having tried anything.
  EXPECT_GT(failed, 40);
}

}  // namespace
