// Lets functions of the host fail. The result then lacks something, and a message must name it.

#include <filesystem>
#include <map>
#include <string>
#include <vector>

#include "converter/test_host.h"
#include "host/interface/common.h"

namespace {

using testing::HasSubstr;
namespace fs = std::filesystem;

class Losses : public HostRun {
 protected:
  // Copies the examples into the folder in which the test writes its own host.json.
  void SetUp() override {
    fs::copy(INSTALLATION "/../examples", at("models"), fs::copy_options::recursive);
  }

  // Converts an example. Returns the contents of the written files by name.
  std::map<std::string, std::string> convert(const std::string& example,
                                             const std::string& recipe) {
    // Without this, a file from the previous conversion would remain and be taken for a result of
    // this one, which would hide that it is now missing.
    fs::remove_all(at("out"));
    // The recipe is pasted straight after -r, so it may bring further options along: "light.rcp
    // -Dradapter/outputDatumPoint 1" becomes a recipe and a -D option. The blank in "out "
    // separates the folder from the model that follows. A status other than 0 is a test failure
    // here, so runs that are meant to fail have to call run() directly.
    EXPECT_EQ(run("-r" + recipe + " -p" + at("out ") + at("models/" + example)), 0) << errors_;
    return written();
  }

  std::map<std::string, std::string> written() const {
    std::map<std::string, std::string> contents;
    for (const std::string& name : files("out")) contents[name] = folder_.read("out/" + name);
    return contents;
  }

  // The search resumes one character after each match, so overlapping matches count too. The part
  // must not be empty, as it would then match at every position.
  static int count(const std::string& text, const std::string& part) {
    int found = 0;
    for (size_t at = text.find(part); at != std::string::npos; at = text.find(part, at + 1)) {
      found++;
    }
    return found;
  }
};

TEST_F(Losses, AreNamedOnce) {
  // The message must occur exactly `times` times, so a repeated warning fails the test just as a
  // missing one does. Some texts end with a blank or a line break after the id, so that "dimension
  // 1 " doesn't also match dimension 12.
  struct Failure {
    const char *function, *message;
    int times = 1, status = -1;
  };
  const struct {
    const char *example, *recipe;
    std::vector<Failure> failures;
  } cases[] = {
      {"cover.prt",
       "annotations.rcp",
       {{"ZemDimensionIsToleranceDisplayed", "Dimension 1 is shown without a tolerance"},
        {"ZemDimensionIsToleranceDisplayed", "Dimension 1 is shown without a tolerance", 1, -10},
        {"ZemDimensionToltypeGet", "Dimension 1 is shown with limits"},
        {"ZemDimensionNomvalueGet", "type or value for Dimension 1\n"},
        {"ZemDimensionTypeGet", "type or value for Dimension 1\n"},
        {"ZemDimensionLocationGet", "location data for dimension 1 "},
        {"ZemDtlsyminstDataGet", "ZemDtlsyminstDataGet failed for Symbol 1\n"},
        {"ZemDtlsyminstdataPlaneGet", "ZemDtlsyminstdataPlaneGet failed for Symbol 1 "},
        {"ZemDtlattachGet", "Symbol 1 is missing, as it can't be converted\n"},
        {"ZemGtolAttachTypeGet", "ZemGtolAttachTypeGet failed for gtol 1 "},
        {"ZemNoteAttachLeadersGet", "Leaders of Note 1 are missing "},
        {"ZemNoteAttachPlaneGet", "The plane of Note 2 "},
        {"ZemDtlentityDataGet", "Failed to retrieve entity data", 4},
        {"ZemDtlentitydataCurveGet", "ZemDtlentitydataCurveGet failed", 4},
        // The message appears twice because the surface finish also has a symbol with the id 1.
        {"ZemDtlnotetextStringGet", "Texts of Symbol 1 are missing", 2}}},
      {"pump/pump.asm",
       "cables.rcp",
       {{"ZemHarnessCablesCollect", "/loom.prt are missing "},
        {"ZemCableNameGet", "The name of cable 20 of "},
        {"ZemCableLengthGet", "The length of cable 20 of "},
        {"ZemPipelineConnectionsGet", "What pipeline 1 of "},
        {"ZemPipelineColorGet", "The colour of pipeline 1 of "},
        {"ZemAsmcompIsConnector", "Parameters of SWITCHBOX.PRT are missing if it is a connector"},
        {"ZemCablingIsHarness", "/loom.prt are missing "}}},
      {"pulley/pulley.asm",
       "details.rcp",
       {{"ZemLayerDisplaystatusGet", "Layer JIGS of PULLEY.ASM is shown"},
        {"ZemParameterUnitsGet", "/wheel.prt are missing, such as that of [ZEM_MP_MASS]"},
        {"ZemSolidMassPropertyGet_int", "/wheel.prt are missing "},
        {"ZemSurfacetessellationinputChordheightSet", "Meshes may be coarser"}}},
      {"crate.prt", "textures.rcp", {{"ZemSurfaceSideTexturepropsGet", "tell the textures of "}}},
  };
  for (const auto& c : cases) {
    // The conversion without failures comes first: it gives the files to compare with, and shows
    // that the example causes no warnings by itself.
    host("{}");
    const auto whole = convert(c.example, c.recipe);
    EXPECT_THAT(output_ + errors_, testing::Not(HasSubstr("Warning"))) << c.example;
    for (const auto& [function, message, times, status] : c.failures) {
      SCOPED_TRACE(function);
      // For the status -10 this gives {"answers": {"ZemDimensionIsToleranceDisplayed": -10}}.
      host(std::string(R"({"answers": {")") + function + "\": " + std::to_string(status) + "}}");
      // Names and contents are both compared, so a missing file counts as a difference as well as
      // a changed one. This proves that the failing function matters for the example, and that the
      // message isn't about nothing.
      EXPECT_TRUE(convert(c.example, c.recipe) != whole) << "nothing is missing";
      EXPECT_EQ(count(output_ + errors_, message), times) << output_ << errors_;
    }
  }
}

// Only a general error (-1) fails the model, see below.
TEST_F(Losses, AVisitThatEndsEarlyNamesWhatIsMissing) {
  // The options begin with the name of a recipe, as convert() puts -r before them. Where isLoss is
  // false, the status is one that a visit may end with although nothing is lost, so there must be
  // no message.
  const struct {
    const char *example, *options, *function;
    int status;
    const char* items;
    bool isLoss = true;
  } cases[] = {
      {"cover.prt", "annotations.rcp", "ZemMdlGtolVisit", -2, "gtols"},
      {"cover.prt", "annotations.rcp", "ZemSolidSurffinishVisit", -10, "surface finishes"},
      {"cover.prt", "annotations.rcp", "ZemSolidDtlsymdefEntityVisit", -10, "lines of symbols"},
      {"cover.prt", "annotations.rcp", "ZemSolidDimensionVisit", -10, "dimensions"},
      {"cover.prt", "annotations.rcp", "ZemMdlNoteVisit", -10, "notes"},
      {"cover.prt", "annotations.rcp", "ZemMdlNoteVisit", ZEM_TK_E_NOT_FOUND, "notes", false},
      {"pulley/wheel.prt", "details.rcp", "ZemMdlLayerVisit", -10, "layers"},
      {"bolt.prt", "light.rcp -Dradapter/outputDatumPoint 1", "ZemSolidFeatVisit", -10, "features"},
      {"bolt.prt", "light.rcp -Dradapter/outputDatumPoint 1", "ZemFeatureGeomitemVisit", -10,
       "datums"},
      {"bolt.prt", "light.rcp -Dradapter/outputDatumQuilt 1", "ZemSolidQuiltVisit", -10, "quilts"},
      {"bolt.prt", "light.rcp -Dradapter/outputDatumQuilt 1", "ZemSolidQuiltVisit",
       ZEM_TK_INVALID_TYPE, "quilts", false},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.function);
    host("{\"answers\": {\"" + std::string(c.function) + "\": " + std::to_string(c.status) + "}}");
    convert(c.example, c.options);
    const std::string message = std::string("The ") + c.items + " of ";
    // isLoss is compared as a number, 1 or 0. ZemMdlNoteVisit with -10 must thus give "The notes
    // of " once, and with ZEM_TK_E_NOT_FOUND not at all.
    EXPECT_EQ(count(output_ + errors_, message), c.isLoss) << output_ << errors_;
  }
}

// ZemSolidDtlsymdefEntityVisit is also in the test above, where -10 costs only a warning. With -1
// the same visit must end the run with an error and leave no files.
TEST_F(Losses, AVisitThatFailsFailsTheModel) {
  const struct {
    const char *example, *recipe;
    std::vector<const char*> functions;
  } cases[] = {
      {"cover.prt",
       "annotations.rcp",
       {"ZemMdlLayerVisit", "ZemFeatureDimensionVisit", "ZemSolidDtlsymdefEntityVisit",
        "ZemSolidDtlsymdefNoteVisit"}},
      {"pulley/pulley.asm", "details.rcp", {"ZemParameterVisit"}},
      {"vice/vice.asm", "states.rcp", {"ZemSolidSimprepVisit", "ZemSolidXsecVisit"}},
  };
  for (const auto& c : cases) {
    // The copy into a std::string lets the literals below be joined to the name with +, which two
    // plain character pointers don't allow.
    for (const std::string function : c.functions) {
      host("{\"answers\": {\"" + function + "\": -1}}");
      fs::remove_all(at("out"));
      EXPECT_NE(run(std::string("-r") + c.recipe + " -p" + at("out ") + at("models/") + c.example),
                0);
      EXPECT_THAT(errors_, HasSubstr(function + " returned a general error"));
      EXPECT_TRUE(files("out").empty());
    }
  }
}

// The result would lack models that the recipe asks for, so an earlier one stays.
TEST_F(Losses, MissingModelsFailTheJob) {
  const struct {
    const char *example, *options, *function;
  } cases[] = {
      {"bolt.prt", "-Dradapter/outputSource 1", "ZemMdlnameBackup"},
      {"plan.drw", "-rdrawing.rcp", "ZemDrawingSolidsCollect"},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.function);
    const std::string job = std::string(c.options) + " -p" + at("out ") + at("models/") + c.example;
    host("{}");
    // The folder isn't emptied between the two runs, since the files of this first run are what
    // the failing one must leave alone. Files of the previous case are still there too, and belong
    // to both sides of the comparison.
    EXPECT_EQ(run(job), 0) << errors_;
    const auto before = written();
    host(std::string("{\"answers\": {\"") + c.function + "\": -1}}");
    EXPECT_NE(run(job), 0);
    // An added, removed or altered file would each make the maps differ.
    EXPECT_TRUE(written() == before);
  }
}

}  // namespace
