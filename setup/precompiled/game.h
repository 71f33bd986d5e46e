// What most files of the game include, and what seldom changes.
#pragma once
#include <chrono>
#include <nlohmann/json.hpp>

#include "engine.h"
#include "engine/animate/animator.h"
#include "engine/assets/asset.h"
#include "engine/base/random.h"
#include "engine/base/state.h"
#include "engine/describe/event.h"
#include "engine/render/camera.h"
#include "engine/render/particle_system.h"
#include "engine/render/renderer.h"
#include "engine/scene/behaviour.h"
#include "engine/scene/frame.h"
#include "engine/scene/template.h"
#include "engine/scene/world.h"
#include "engine/ui/image.h"
#include "engine/ui/text.h"
#include "game/collections/dictionary.h"
#include "game/core/listeners/event_list.h"
#include "game/core/listeners/ordered_event_list.h"
#include "game/core/pools/pool.h"
#include "game/core/scene_behaviour.h"
#include "game/core/singleton.h"
#include "game/core/time/duration.h"
#include "game/util/fresh.h"

/// Instantiates these templates once, in the precompiled header, instead of in each file.
inline void MakeOnce() {
  Engine::Json json = Engine::Json::parse(std::string());
  json = Engine::Json::parse(std::string_view());
  json["key"] = {{"number", 1}, {"text", std::string()}};
  json.push_back(json.dump() + json.value("key", std::string()) + json["key"].get<std::string>());
  json["key"].get<int>();
  json.erase("key");
}
