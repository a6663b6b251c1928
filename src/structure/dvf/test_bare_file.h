// For tests: a structure file without a job and without settings. Its output goes to `folder`.
#pragma once

#include "foundation/dpg/pool.h"
#include "foundation/drcp/recipe.h"
#include "platform/plat/test_folder.h"
#include "structure/dapp/file.h"
#include "structure/dvf/file.h"

// For tests of functions that need a structure file but no job: `file` has only an empty recipe, an
// output folder and an empty table of appearances. Derived classes must delete their nodes in their
// own destructors, because this one frees the data to which nodes refer.
struct dvfTestBareFile {
  dvfTestBareFile() {
    dvfInit();
    file.recipe = &recipe;
    file.outputDirectory = folder.path.c_str();
    file.appearances = dappFileCreate();
  }
  ~dvfTestBareFile() {
    dappFileDelete(file.appearances);
    dpgPurge();
  }
  dvfTestBareFile(const dvfTestBareFile&) = delete;

  TestFolder folder;
  drcpFile recipe = {};
  dvfFile file = {};
};
