// The plug-in's commands in the host's user interface. With them a user publishes the model that he
// is working on.
//
//   tarn_kstel_recipe_file   asks for the recipe of the next publish
//   tarn_kstel_output_path   asks for the output folder of the next publish
//   tarn_kstel_publish       converts the current model
//   TARNOA                   asks for a whole command line (for tests)
#pragma once

// Registers the commands and loads the ribbon (the host's tool bar) with their buttons. If a
// command can't be registered, that is reported and the others still work. If the recipe name or
// the output path is null, the default is used.
void dtarnInteractiveCommandsAdd(const char* recipeName, const char* outputPath);

// dtarnButtonCommandAdd registers a command with a button in the host's "Utilities" menu. The
// button calls `action`, a function of the type dtarnCommandAction. `title` names the command in
// error messages. Returns false after it has reported an error: with the code `actionError` if the
// command can't be registered, and `buttonError` if the button can't.
using dtarnCommandAction = int (*)(int command, void* data);
bool dtarnButtonCommandAdd(const char* name, dtarnCommandAction action, const char* title,
                           int actionError, int buttonError);

// Runs a command line of the driver inside the host's session. Returns 0 if everything was
// converted, else -1.
int dtarnCommandLineConvert(int argumentCount, char** arguments);
