// The host's commands for people who work with it: they publish the model that they look at.
//
//   tarn_kstel_recipe_file, tarn_kstel_output_path   ask for what the next publish takes
//   tarn_kstel_publish                               converts the current model
//   TARNOA                                           asks for a whole command line (for tests)
#pragma once

// Registers them and loads the ribbon. Failures are reported, and the others stay. Null texts: as the
// recipe says.
void dtarnInteractiveCommandsAdd(const char* recipeName, const char* outputPath);

// A command with a button in the host's "Utilities" menu. False when the host refuses (reported with
// one of the two codes). `title` is for the report.
using dtarnCommandAction = int (*)(int command, void* data);
bool dtarnButtonCommandAdd(const char* name, dtarnCommandAction action, const char* title,
                           int actionError, int buttonError);

// Runs a whole command line of the driver inside the host's session: 0, or -1 when nothing or not
// everything was converted.
int dtarnCommandLineConvert(int argumentCount, char** arguments);
