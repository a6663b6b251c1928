// Reads job files. A job that asks for a conversion looks like this:
//
//   <publish>
//     <input path="/models" filename="frame.asm" filetype="asm" convtype="viewsingle"
//            workspace="wsname:..." partname="..." formname="..." />
//     <output path="/out" rcpname="levels.rcp" typename="ALTFILE">
//       <file type="PDF" output-prefix="a" output-suffix="b">
//         <option name="..." value="..." />
//       </file>
//     </output>
//     <mqxb createdummy="true" />
//     <automatedtest mqxbflags="3" />
//   </publish>
#include "driver/dvcon/jobs/job_file.h"

#include <cstdlib>
#include <cstring>
#include <map>
#include <optional>

#include "driver/dvcon/jobs/output_variants.h"
#include "driver/dvcon/jobs/words.h"
#include "driver/dvcon/progress.h"
#include "driver/dvcon/settings.h"
#include "driver/dvcon/state.h"
#include "foundation/dfu/xml.h"
#include "foundation/dpg/charset.h"
#include "foundation/dpg/convert.h"
#include "foundation/dpg/error.h"
#include "foundation/dpg/message.h"
#include "foundation/dpg/text.h"
#include "foundation/drcp/recipe.h"

namespace {

std::string fromUtf8(const std::string& text) { return dpgStringUtf8ToSystem(text.c_str()); }

bool isText(const dvconXmlFile* xml, const char* value) {
  return dpgStricmp(xml->text(), value) == 0;
}

// Warns of an unexpected token (tag, attribute or text) in a job file. `place` names the element
// that contains it. Only the token's name is printed, because a value or a text may be a password.
// An end tag is only called "an end tag", because the token then still has an earlier text.
void printUnknown(const dvconXmlFile* xml, const char* place) {
  const dfuFile* file = xml->get();
  dpgPrint("Got unknown %s[%d , %s]\n", place, file->token.id, dfuXmlTokenName(file));
  std::string name = xml->type() == DFU_XML_END ? "an end tag" : "a text";
  if (xml->type() == DFU_XML_ATTRIBUTE) {
    name = "the attribute \"" + std::string(file->token.attribute) + "\"";
  } else if (xml->type() == DFU_XML_START) {
    name = "the element \"" + std::string(xml->text()) + "\"";
  }
  dpgWarning(1, "Line %d of [%s] has %s, which doesn't belong there: it is ignored\n",
             file->token.line, file->name, name.c_str());
}

void monitorToken(const dvconXmlFile* xml) {
  if (!dpgMonitorIsOn(dvconProgramState.module, DVCON_MONITOR_DETAILS)) return;
  const bool known = xml->get()->token.id != 0;
  const std::string text = known ? dvconPasswordMask(xml->text(), strlen(xml->text())) : "***";
  dpgPrint("Got token [%d , %s]\n", xml->get()->token.id, text.c_str());
}

int32_t contentTypeOf(const char* name) {
  constexpr struct {
    const char* name;
    int32_t type;
  } kTypes[] = {{"TARN", DVCON_CONTENT_HOST},
                {"CATIAV5", DVCON_CONTENT_FOREIGN},
                {"CGR", DVCON_CONTENT_FOREIGN_GRAPHICS}};
  for (const auto& known : kTypes) {
    if (dpgStricmp(name, known.name) == 0) return known.type;
  }
  return DVCON_CONTENT_NONE;
}

// Reads a job that asks for a conversion ("publish"), from the token after its start tag to its
// end.
class Publish {
 public:
  explicit Publish(dvconXmlFile* xml) : xml_(xml) {}

  void read() {
    while (xml_->next() > 0) {
      monitorToken(xml_);
      if (xml_->type() == DFU_XML_ATTRIBUTE) {
        readAttribute();
      } else if (xml_->type() == DFU_XML_START) {
        readElement();
      }
    }
    whole_ = xml_->endsWith(DVCON_WORD_PUBLISH) && whole_;
    // In an English environment, the name of a model in a workspace must stay in UTF-8 here. It is
    // converted later, on its way to the data-management library. All other names are converted
    // now.
    const bool convertedLater = !run_.job.workspace.empty() && dpgLanguageIsEnglish();
    if (!convertedLater) run_.job.fileName = fromUtf8(run_.job.fileName);
    refuseVariantsOfPositions();
    if (dpgMonitorIsOn(dvconProgramState.module, DVCON_MONITOR_REQUESTS) &&
        !dpgMonitorIsOn(dvconProgramState.module, DVCON_MONITOR_DETAILS)) {
      dpgPrint("Job File Input:\n\t%s\n", echo_.c_str());
    }
  }

  bool isWhole() const { return whole_; }

 private:
  void echo(const char* label, const std::string& value) { echo_ += label + ("[" + value + "] "); }
  void echoSection(const char* label, const std::string& value) {
    echo((std::string(isInput_ ? "Input" : "Output") + label).c_str(), value);
  }

  void readElement() {
    switch (xml_->get()->token.id) {
      case DVCON_WORD_INPUT:
        isInput_ = true;
        break;
      case DVCON_WORD_OUTPUT:
        isInput_ = hasVariants_ = false;
        break;
      case DVCON_WORD_FILE:
        if (hasVariants_) readVariants();
        break;
      case DVCON_WORD_MQXB:
        echo_ += "\n\tMQXB operations: ";
        readFlags(DVCON_WORD_MQXB, "sub-token in MQXB section");
        break;
      case DVCON_WORD_AUTOMATED_TEST:
        echo_ += "\nAutomated Test Token ";
        readFlags(DVCON_WORD_AUTOMATED_TEST, "sub-token in AUTOMATEDTEST section");
        break;
      default:
        printUnknown(xml_, "token ");
    }
  }

  void readAttribute() {
    const std::string value = xml_->text();
    dvconJobValues& job = run_.job;
    switch (xml_->get()->token.id) {
      case DVCON_WORD_PATH:
        (isInput_ ? job.inputPath : run_.outputPath) = fromUtf8(value);
        echoSection("Path", value);
        break;
      case DVCON_WORD_FILE_NAME:
        if (!job.fileName.empty()) {
          dpgWarning(1, "[%s] names several models, but a job converts one: \"%s\" is ignored\n",
                     xml_->get()->name, job.fileName.c_str());
        }
        job.fileName = value;
        echo("FileName", value);
        break;
      case DVCON_WORD_FILE_TYPE:
        if (isText(xml_, "asm")) run_.fileType = DVCON_FILE_ASSEMBLY;
        if (isText(xml_, "prt")) run_.fileType = DVCON_FILE_PART;
        if (isText(xml_, "drw")) run_.fileType = DVCON_FILE_DRAWING;
        echo("FileType", value);
        break;
      case DVCON_WORD_CONVERSION_TYPE:
        readConversionType();
        echo("\tConversionType", value);
        break;
      case DVCON_WORD_FORM_NAME:
        job.form = fromUtf8(value);
        echo("FormName", value);
        break;
      case DVCON_WORD_PART_NAME:
        job.part = fromUtf8(value);
        echo("PartName", value);
        break;
      case DVCON_WORD_WORKSPACE:
        job.workspace = fromUtf8(value.starts_with("wsname:") ? value.substr(7) : value);
        echo("WorkSpace", dvconPasswordMask(value.data(), value.size()));
        break;
      case DVCON_WORD_RECIPE:
        run_.recipeName = fromUtf8(value);
        echo("RecipeName", value);
        break;
      case DVCON_WORD_TYPE_NAME:
        readTypeName();
        echoSection("Type", value);
        break;
      default:
        printUnknown(xml_, "token ");
    }
  }

  void readConversionType() {
    if (isText(xml_, "viewsingle")) {
      run_.singleLevelMode = DVCON_LEVELS_VIEW_SINGLE;
    } else if (isText(xml_, "singlelevel")) {
      run_.singleLevelMode = DVCON_LEVELS_SINGLE;
    } else {
      if (*xml_->text()) {
        dpgWarning(1, "There is no \"convtype\" \"%s\", which [%s] asks for: it is ignored\n",
                   xml_->text(), xml_->get()->name);
      }
      return;
    }
    run_.depth = 1;
    run_.fileType = DVCON_FILE_ASSEMBLY;
  }

  void readTypeName() {
    hasVariants_ = !isInput_ && isText(xml_, "ALTFILE");
    (isInput_ ? run_.inputType : run_.outputType) =
        hasVariants_ ? DVCON_CONTENT_ALTERNATE : contentTypeOf(xml_->text());
  }

  // Reads the attributes of an "mqxb" element (whether to make a dummy document) or of an
  // "automatedtest" element (flags for tests), up to the end of the element. `section` says which
  // of the two it is (DVCON_WORD_...), and `place` is its name for messages.
  void readFlags(int32_t section, const char* place) {
    while (xml_->next() > 0 && !xml_->isEnd(section)) {
      monitorToken(xml_);
      if (section == DVCON_WORD_MQXB && xml_->isAttribute(DVCON_WORD_CREATE_DUMMY)) {
        run_.dummyDocument = run_.dummyDocument || isText(xml_, "true");
        if (run_.dummyDocument) echo_ += "Generate Dummy ZRL";
      } else if (section == DVCON_WORD_AUTOMATED_TEST && xml_->isAttribute(DVCON_WORD_TEST_FLAGS)) {
        run_.testFlags = atoi(xml_->text());
      } else {
        printUnknown(xml_, place);
      }
    }
    if (xml_->type() == DFU_XML_ERROR) {
      whole_ = false;
      dpgError(1, 1, "Failed to read tag in job file\n");
    }
  }

  // ---- Output variants: from the first "file" element to the end of the output section

  void readVariants() {
    dvconOutputVariants variants;
    if (const dvconOutputVariants* known = dvconOutputVariantsGet()) variants = *known;
    std::map<std::string, int> counts;  // number of variants by format
    const auto count = [&](const std::string& key) { counts[key.substr(0, key.rfind('_'))]++; };
    for (const dvconOutputVariant& known : variants) count(known.key);
    dvconOutputVariant variant;
    const auto add = [&] {
      if (!variant.key.empty()) {
        count(variant.key);
        variants.push_back(variant);
      }
      variant = {};
    };
    while (xml_->next() > 0 && !xml_->isEnd(DVCON_WORD_OUTPUT)) {
      monitorToken(xml_);
      if (xml_->isStart(DVCON_WORD_FILE)) {
        add();
      } else if (xml_->isAttribute(DVCON_WORD_TYPE)) {
        std::string format = xml_->text();
        dpgStrupr(format.data());
        variant.key = format.empty() ? "" : format + "_" + std::to_string(counts[format]);
      } else if (xml_->isAttribute(DVCON_WORD_OUTPUT_PREFIX)) {
        variant.options.emplace_back("output_prefix", fromUtf8(xml_->text()));
      } else if (xml_->isAttribute(DVCON_WORD_OUTPUT_SUFFIX)) {
        variant.options.emplace_back("output_suffix", fromUtf8(xml_->text()));
      } else if (xml_->isStart(DVCON_WORD_OPTION)) {
        if (dvconJobOptionRead(xml_, &variant.options) != 0) {
          dpgWarning(1, "An option of \"%s\" has no name or no value and is ignored\n",
                     variant.key.c_str());
        }
      } else if (xml_->type() != DFU_XML_END && !xml_->isAttribute(DVCON_WORD_DISPLAY_NAME)) {
        printUnknown(xml_, "token ");
      }
    }
    add();
    if (xml_->type() == DFU_XML_ERROR) whole_ = false;
    dvconOutputVariantsSet(variants);
  }

  // Some jobs ("viewsingle") only place the components of an assembly. Reports an error if such a
  // job asks for other formats, because its components have no content for them.
  void refuseVariantsOfPositions() {
    const dvconOutputVariants* variants = dvconOutputVariantsGet();
    if (run_.outputType != DVCON_CONTENT_ALTERNATE ||
        run_.singleLevelMode != DVCON_LEVELS_VIEW_SINGLE || !variants) {
      return;
    }
    for (const dvconOutputVariant& variant : *variants) {
      if (dvconOutputVariantFormat(variant) == "OL") continue;
      constexpr char kReason[] =
          "Generation of additional outputs is not supported for Positioning Assembly conversion";
      run_.outputType = DVCON_CONTENT_NONE;
      dpgError(13031, 1, "%s\n", kReason);
      dvconServerTell(std::string("ERROR: ") + kReason);
      return;
    }
  }

  dvconXmlFile* xml_;
  dvconRun& run_ = dvconRunState;
  std::string echo_;
  bool isInput_ = true;
  bool hasVariants_ = false;
  bool whole_ = true;
};

// Runs a job that isn't a conversion with the function `job`, which the program has set for this
// kind. `kind` is the word that the parent process gets in place of the name of an output file.
// Returns DVCON_JOB_DONE, or 0 after an error.
int runJob(dvconJobFunction job, const char* jobFile, const char* kind) {
  drcpFile* recipe = dvconRecipeLoad();
  if (!recipe) return 0;
  dvconTimeoutsSet(recipe);
  drcpFileClose(recipe);
  dvconRunState.job.withPasswords.insert(jobFile);
  if (job(jobFile) == 0) {
    dpgError(13035, 1, "The %s job [%s] has failed\n", kind, jobFile);
    return 0;
  }
  dvconOutputFileSet(kind);
  return DVCON_JOB_DONE;
}

}  // namespace

bool dvconJobFileKindGet() { return !dvconRunState.job.file.empty(); }
const char* dvconJobFileGet() { return dpgNullIfEmpty(dvconRunState.job.file); }

int dvconJobFileInput(dvconXmlFile* jobFile) {
  dvconRunState.dummyDocument = false;
  dvconRunState.testFlags = 0;
  Publish publish(jobFile);
  publish.read();
  return publish.isWhole() ? 1 : 0;
}

int dvconJobOptionRead(dvconXmlFile* jobFile,
                       std::vector<std::pair<std::string, std::string>>* options) {
  std::optional<std::string> name, value;
  while (jobFile->next() > 0 && jobFile->type() != DFU_XML_END) {
    monitorToken(jobFile);
    if (jobFile->isAttribute(DVCON_WORD_NAME)) {
      name = fromUtf8(dpgLowered(jobFile->text()));
    } else if (jobFile->isAttribute(DVCON_WORD_VALUE)) {
      value = fromUtf8(dpgLowered(jobFile->text()));
    } else {
      printUnknown(jobFile, "token ");
    }
  }
  if (!name || name->empty() || !value) return -1;
  options->emplace_back(*name, *value);
  return 0;
}

int dvconjobDoJob(const char* jobFile) {
  if (dvconJobFileIsTooLarge(jobFile)) {
    dvconRunState.job.withPasswords.insert(jobFile);
    return dpgError(13035, 1, "Job file %s is too large\n", jobFile);
  }
  dvconXmlFile xml(jobFile);
  if (!xml) { return dpgError(13035, 1, "dvconjobDoJob unable to parse XML file %s\n", jobFile); }
  xml.next();
  const dvconProgram& program = dvconProgramState;
  if (xml.isStart(DVCON_WORD_PRINT) && program.printJob) {
    return runJob(program.printJob, jobFile, "Print");
  }
  if (xml.isStart(DVCON_WORD_CLASH) && program.clashJob) {
    return runJob(program.clashJob, jobFile, "Clash");
  }
  if (xml.isStart(DVCON_WORD_PRINT) || xml.isStart(DVCON_WORD_CLASH)) {
    dpgError(13035, 1,
             "Failed to process job file [%s]: print and clash jobs are for other programs\n",
             jobFile);
    return DVCON_JOB_REFUSED;
  }
  if (!xml.isStart(DVCON_WORD_PUBLISH)) {
    const bool isReported = xml.type() == DFU_XML_ERROR;
    if (!isReported) dfuXmlError(xml.get(), DFU_XML_START, DVCON_WORD_PUBLISH);
    return 0;
  }
  dvconRunState.job.withPasswords.insert(jobFile);
  if (!program.publishJob) return dvconJobFileInput(&xml);
  if (program.publishJob(&xml) == 0) {
    dpgError(13035, 1, "The publish job [%s] has failed\n", jobFile);
    return 0;
  }
  return dvconRunState.job.fileName.empty() ? DVCON_JOB_DONE : 1;
}
