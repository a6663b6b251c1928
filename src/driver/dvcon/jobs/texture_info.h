// Inside the library: reads an XML file with models to convert and textures for their shapes. The
// command line names it in programs that offer this (DVCON_OPTION_INPUT). texture_info.cpp shows
// the format.
#pragma once

#include <string>
#include <vector>

struct dvfTextureInput;

// Adds the models that a file names to `models`, except for those that don't exist. Returns false
// after an error if the file can't be read to its end.
bool dvconXmlReadFileList(const char* path, std::vector<std::string>* models);

// Reads from a file which textures the shapes of a model get. Leaves `input` unchanged if the file
// says nothing about the model. Returns false after an error if the file can't be read to its end.
bool dvconXmlReadTextureInfo(const char* path, const char* model, dvfTextureInput* input);

// Reads which textures the shapes of a job's model get, from the file that the command line names
// for that. Returns true also if it names none. Returns false after an error if the file can't be
// read to its end.
bool dvconTextureInfoRead(const char* model, dvfTextureInput* input);
