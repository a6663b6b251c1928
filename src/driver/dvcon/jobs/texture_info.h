// Inside the library: reads an XML file with models to convert and textures for their shapes. The
// command line names it in programs that offer this (DVCON_OPTION_INPUT). texture_info.cpp shows
// the format.
#pragma once

#include <string>
#include <vector>

struct dvfTextureInput;

// Adds the models that the file names, except for those that don't exist. Returns false after an
// error if the file can't be read to its end.
bool dvconXmlReadFileList(const char* path, std::vector<std::string>* models);

// Reads the textures for a model. Leaves `input` unchanged if the file has no entry for it. Returns
// false after an error if the file can't be read to its end.
bool dvconXmlReadTextureInfo(const char* path, const char* model, dvfTextureInput* input);

// Reads the textures for the model of a job from the file that the command line names. Returns true
// if it names none.
bool dvconTextureInfoRead(const char* model, dvfTextureInput* input);
