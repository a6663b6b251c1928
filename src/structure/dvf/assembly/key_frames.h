// Key-frame animation and light of a node. Only the scene formats write them.
#pragma once

#include <cstdint>

struct dvfAssembly;

enum dvfKeyFrameFlag : uint32_t {
  DVF_KEY_FRAME_POSITION = 0x1,
  DVF_KEY_FRAME_ORIENTATION = 0x2,
  DVF_KEY_FRAME_SCALE = 0x4,
};

struct dvfKeyFrame {
  float time;      // frames with a negative time aren't written
  uint32_t flags;  // DVF_KEY_FRAME_...: which of position, orientation and scale are set
  float position[3];
  float orientation[4];  // quaternion
  float scale[3];
  dvfKeyFrame* next;
};

struct dvfKeyFrames {
  float totalTime;
  int32_t loop;  // initially 1
  int32_t relative;
  int32_t interpolation;  // 1: smooth curve through the positions
  int32_t initiallyOff;
  dvfKeyFrame* first;
  dvfKeyFrame* last;
};

enum dvfLightType : int32_t {
  DVF_LIGHT_AMBIENT = 0,
  DVF_LIGHT_DIRECTIONAL = 1,
  DVF_LIGHT_POINT = 2,
  DVF_LIGHT_SPOT = 3,
};

struct dvfLight {
  int32_t type;
  int32_t off;
  float coneAngles[2];
  float colour[3];
};

dvfKeyFrames* dvfKeyFramesCreate();
void dvfKeyFramesDelete(dvfKeyFrames* keyFrames);  // frees the frames too
// Appends a frame that was allocated with dpgCalloc. `keyFrames` then owns it.
void dvfKeyFramesAddFrame(dvfKeyFrames* keyFrames, dvfKeyFrame* frame);

// These functions copy the values and set the flag of the field. Null clears the flag.
void dvfKeyFrameSetPosition(dvfKeyFrame* frame, const float position[3]);
void dvfKeyFrameSetOrientation(dvfKeyFrame* frame, const float quaternion[4]);
void dvfKeyFrameSetScale(dvfKeyFrame* frame, const float scale[3]);

// The node takes ownership of `keyFrames` or `light` and frees its former one.
void dvfAssemblySetKeyFrames(dvfAssembly* node, dvfKeyFrames* keyFrames);
void dvfAssemblySetLight(dvfAssembly* node, dvfLight* light);  // allocated with dpgCalloc
