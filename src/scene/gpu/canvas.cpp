/*
 * Gathers textured quads in a mapped vertex buffer and sends them to OpenGL in few calls without
 * changing their order within a target. Setters and clips only mark a change; the next quad then
 * goes through newCall, which extends the last call or opens another. The drawing itself waits for
 * flush, which takes the deepest target first, so that a layer is ready when the quad that shows
 * it is drawn. A frame runs from start to finish, and clips, layers and targets must be closed in
 * the reverse order of their opening.
 */
#include "scene/gpu/canvas.h"

#include "core/errors.h"

#include <cstddef>
#include <utility>

namespace vq
{

namespace
{

Canvas* currentCanvas = nullptr;

// Four corners a quad make 131072 vertices, more than 16 bits can number, so the indexes have 32.
constexpr std::uint32_t capacity = 32768; // quads in the buffer
constexpr GLuint unknown = ~0U;
// setScissor compares with this to turn clipping off, and as a layer's part it leaves no room for
// another.
constexpr Rect everywhere{-1e6f, -1e6f, 2e6f, 2e6f};
constexpr const char* plainShade = "vec4 shade(vec4 texel, vec4 tint, vec2 at) { return texel * tint; }";

// Draws the quads of the buffer from a number up to another. There are at most a thousand indexes in a call: beyond
// that, drivers without a chip look up each corner by itself, which takes longer than some more calls.
void drawQuads(std::uint32_t first, std::uint32_t last)
{
    // This makes 170 quads, or 1020 indexes: 400 quads from number 0 go out as 0 to 170, 170 to
    // 340 and 340 to 400.
    constexpr std::uint32_t most = 1024 / 6;
    constexpr std::size_t indexes = 6 * sizeof(std::uint32_t); // of one quad
    for (std::uint32_t next = first; first < last; first = next) {
        next = std::min(first + most, last);
        // Corners are given by first and last number, both included, but the place in the index
        // buffer in bytes: quad 170 starts at corner 680 and byte 4080.
        glDrawRangeElements(GL_TRIANGLES, first * 4, next * 4 - 1, static_cast<GLsizei>((next - first) * 6),
                            GL_UNSIGNED_INT, reinterpret_cast<const void*>(first * indexes));
    }
}

// The part of a buffer from this quad on, to be written. From the front it is a new buffer; further on the chip may
// still be reading what lies before.
template <class Corner>
Corner* mapQuads(GLuint buffer, std::uint32_t start)
{
    // Unsynchronized, the driver doesn't wait for the chip. That works because start moves on past
    // the quads already drawn, and goes back to 0 only together with a new buffer.
    const GLbitfield how =
        start == 0 ? GL_MAP_INVALIDATE_BUFFER_BIT : GL_MAP_INVALIDATE_RANGE_BIT | GL_MAP_UNSYNCHRONIZED_BIT;
    constexpr GLsizeiptr quad = 4 * sizeof(Corner);
    glBindBuffer(GL_ARRAY_BUFFER, buffer);
    void* const mapped =
        glMapBufferRange(GL_ARRAY_BUFFER, start * quad, (capacity - start) * quad, GL_MAP_WRITE_BIT | how);
    require(mapped != nullptr, "the graphics driver gives no memory to draw with");
    return static_cast<Corner*>(mapped);
}
}

Canvas::Canvas() : clips_{{everywhere}}, targets_(1)
{
    currentCanvas = this;
    // The plain shader of each kind is compiled at once, under the empty source. That key sorts
    // before all others, so shaderOf can fall back on the first entry.
    for (const bool fades : {false, true})
        for (const bool mixes : {false, true})
            shaders_[{fades, mixes}][{}] = std::make_unique<Shader>(plainShade, ShaderKind{fades, mixes});
    const std::uint8_t covered = 255;
    white_ = std::make_unique<Texture>(1, 1, Texels::coverage);
    white_->write(0, 0, 1, 1, &covered);
    constexpr int side = 3;
    const std::vector<std::uint8_t> clear(side * side * 4);
    page_ = std::make_unique<Texture>(side, side, clear.data(), clear.data());
    large_ = std::make_unique<Texture>(side, side, clear.data());
    // A call that mixes binds all units, also those it didn't take; these textures give it
    // something to bind there.
    for (const Texture* texture : {page_.get(), large_.get(), white_.get()})
        for (auto [unit, end] = texture->units(); unit < end; ++unit)
            empty_[unit] = texture->id();

    const std::string_view driver = reinterpret_cast<const char*>(glGetString(GL_RENDERER));
    // These drivers draw on the processor, where reading several textures for each pixel is slow.
    // One match is enough to turn mixing off.
    for (const char* withoutChip : {"llvmpipe", "softpipe", "SwiftShader"})
        mixesTextures_ = mixesTextures_ && driver.find(withoutChip) == driver.npos;

    glGenVertexArrays(1, &array_);
    glGenBuffers(1, &vertices_);
    glGenBuffers(1, &indexes_);
    // The vertex array remembers the attributes and the index buffer, so it must stay bound while
    // they are set; flush gets them back by binding it.
    glBindVertexArray(array_);
    glBindBuffer(GL_ARRAY_BUFFER, vertices_);
    glBufferData(GL_ARRAY_BUFFER, capacity * 4 * sizeof(Vertex), nullptr, GL_STREAM_DRAW);
    glEnableVertexAttribArray(0);
    glEnableVertexAttribArray(1);
    glEnableVertexAttribArray(2);
    auto place = [](std::size_t offset) { return reinterpret_cast<const void*>(offset); };
    glVertexAttribPointer(0, 2, GL_FLOAT, GL_FALSE, sizeof(Vertex), place(offsetof(Vertex, x)));
    glVertexAttribPointer(1, 2, GL_UNSIGNED_SHORT, GL_TRUE, sizeof(Vertex), place(offsetof(Vertex, u)));
    glVertexAttribPointer(2, 4, GL_UNSIGNED_BYTE, GL_TRUE, sizeof(Vertex), place(offsetof(Vertex, colour)));
    glGenBuffers(1, &units_);
    // The units have a buffer of their own, one byte a corner, so that endRun can fill in a whole
    // run at once.
    glBindBuffer(GL_ARRAY_BUFFER, units_);
    glBufferData(GL_ARRAY_BUFFER, capacity * 4, nullptr, GL_STREAM_DRAW);
    glEnableVertexAttribArray(3);
    glVertexAttribIPointer(3, 1, GL_UNSIGNED_BYTE, 0, nullptr);

    std::vector<std::uint32_t> indexes;
    indexes.reserve(capacity * 6);
    // Two triangles share corners 0 and 2 of a quad: the second quad gives 4, 5, 6 and 4, 6, 7.
    for (std::uint32_t quad = 0; quad < capacity * 4; quad += 4)
        indexes.insert(indexes.end(), {quad, quad + 1, quad + 2, quad, quad + 2, quad + 3});
    glBindBuffer(GL_ELEMENT_ARRAY_BUFFER, indexes_);
    glBufferData(GL_ELEMENT_ARRAY_BUFFER, static_cast<GLsizeiptr>(indexes.size() * sizeof(std::uint32_t)),
                 indexes.data(), GL_STATIC_DRAW);
}

Canvas::~Canvas()
{
    glDeleteBuffers(1, &vertices_);
    glDeleteBuffers(1, &units_);
    glDeleteBuffers(1, &indexes_);
    glDeleteVertexArrays(1, &array_);
    currentCanvas = nullptr;
}

Canvas& Canvas::current()
{
    require(currentCanvas != nullptr, "there is no canvas without a window");
    return *currentCanvas;
}

// What is left from before is drawn first, while its targets still stand and before the counting
// starts anew. The window's new target is fresh, so it gets cleared even if nothing is drawn.
void Canvas::start(Size size, int pixelWidth, int pixelHeight)
{
    flush();
    start_ = 0;
    counting_ = {};
    state_ = {};
    filter_ = nullptr;
    clips_.assign(1, {everywhere});
    targets_.assign(1, Target{0, size, pixelWidth, pixelHeight});
    depth_ = 0;
}

void Canvas::finish()
{
    // The flush adds the last calls to counting_, so the copy has to come after it.
    flush();
    count_ = counting_;
}

void Canvas::newCall(const Texture& texture)
{
    // The two are equal when the buffer is full, but also when nothing is mapped and both are
    // null. A flush empties the lists of calls, filters and clips, so this must come before a
    // place in them is taken.
    if (next_ == end_) {
        if (mapped_)
            flush();
        if (start_ == capacity)
            start_ = 0;
        mapped_ = next_ = run_ = mapQuads<Vertex>(vertices_, start_);
        nextUnit_ = mapQuads<std::uint8_t>(units_, start_);
        end_ = mapped_ + static_cast<std::size_t>(capacity - start_) * 4;
    }
    // The run must end before unit_ changes below, since its quads still belong to the old unit.
    endRun();
    texture_ = texture.id();
    state_.target = static_cast<int>(depth_);
    // A clip pushed and popped with nothing drawn in between finds its equal here, so the call can
    // go on.
    if (usedClips_.empty() || !(usedClips_.back() == clips_.back()))
        usedClips_.push_back(clips_.back());
    state_.clip = static_cast<int>(usedClips_.size()) - 1;
    state_.filter = -1;
    if (filter_) {
        if (filters_.empty() || !(filters_.back() == *filter_))
            filters_.push_back(*filter_);
        state_.filter = static_cast<int>(filters_.size()) - 1;
    }
    changed_ = false;
    const auto [from, to] = texture.units();
    // With a filter, or without mixing, the state holds the texture itself, so another texture
    // makes another call.
    state_.texture = mixesTextures_ && !filter_ && from < to ? mixed : texture_;
    std::optional<std::uint8_t> unit;
    // No call but the last may take more quads, or the order of drawing would change.
    if (!calls_.empty() && calls_.back().state == state_)
        unit = calls_.back().take(texture);
    // A new call starts with the textures that the one before leaves, so those in common needn't
    // be bound again.
    if (!unit)
        unit = calls_.emplace_back(state_, used(), calls_.empty() ? empty_ : calls_.back().textures).take(texture);
    unit_ = *unit;
}

// The unit from which the call draws this texture too; none when all are taken.
std::optional<std::uint8_t> Canvas::Call::take(const Texture& texture)
{
    if (state.texture != mixed)
        return 0;
    const auto [from, to] = texture.units();
    // A texture that is already in a unit is used from there, even if it is left over from the
    // call before.
    std::uint8_t unit = from;
    while (unit < to && textures[unit] != texture.id())
        ++unit;
    // Otherwise it replaces what is in the first unit not yet taken: with units 0 to 3 to choose
    // from and `taken` at binary 0011, unit 2.
    if (unit == to)
        for (unit = from; unit < to && (taken >> unit & 1);)
            ++unit;
    if (unit == to)
        return std::nullopt;
    textures[unit] = texture.id();
    taken |= 1U << unit;
    return unit;
}

// Tells the quads since the last change of textures from which unit they are drawn.
void Canvas::endRun()
{
    // Three quads fill 12 bytes; an empty run writes nothing, also when nothing is mapped.
    nextUnit_ = std::fill_n(nextUnit_, next_ - run_, unit_);
    run_ = next_;
}

void Canvas::setFilter(const Filter* filter)
{
    // Pointers are compared here and contents in newCall, so a filter changed and set back before
    // the next quad doesn't break the call.
    changed_ = changed_ || filter != filter_;
    filter_ = filter;
}

void Canvas::setBlend(Blend blend)
{
    changed_ = changed_ || blend != state_.blend;
    state_.blend = blend;
}

void Canvas::pushClip(const Rect& area, const Insets& fade)
{
    Clip inner = clips_.back();
    inner.area = inner.area.cutBy(area);
    // The fade keeps to the edges of the area as given, not to what the outer clips leave of it.
    if (fade.any())
        inner.faded = area, inner.fade = fade;
    clips_.push_back(inner);
    changed_ = true;
}

void Canvas::popClip()
{
    clips_.pop_back();
    changed_ = true;
}

// Where the part fits between those that others have, best in its own place.
std::optional<Vec2> Canvas::Layer::roomFor(const Rect& part) const
{
    const auto isFree = [&](Vec2 at) {
        const Rect room{at.x, at.y, part.width, part.height};
        return room.right() <= static_cast<float>(texture->width()) &&
               room.top() <= static_cast<float>(texture->height()) &&
               std::ranges::all_of(parts, [&](const Rect& taken) { return taken.cutBy(room).empty(); });
    };
    if (isFree({part.x, part.y}))
        return Vec2{part.x, part.y};
    // Tries the right of each part, then above it, then above it at the left edge. With {0, 0,
    // 100, 50} taken, a part of 80 by 50 at x 20 goes to x 100, if the texture is at least 180
    // wide.
    for (const Rect& taken : parts)
        for (const Vec2 at : {Vec2{taken.right(), taken.y}, Vec2{taken.x, taken.top()}, Vec2{0, taken.top()}})
            if (isFree(at))
                return at;
    return std::nullopt;
}

// Layers are drawn with the next flush, before what they lie on. So many of them take one change of targets, as long as
// the texture has room for all.
void Canvas::beginLayer(const Rect& area)
{
    const Target below = targets_[depth_];
    const Vec2 fine = pixelsPerUnit();
    const Rect seen = area.cutBy({0, 0, below.size.width, below.size.height});
    // Rounded outwards to whole pixels, so that the layer is laid back pixel on pixel. At 1.5
    // pixels a unit, 10 to 15 becomes 15 to 23.
    const float left = std::floor(seen.x * fine.x), bottom = std::floor(seen.y * fine.y);
    const Rect part{left, bottom, std::ceil(seen.right() * fine.x) - left, std::ceil(seen.top() * fine.y) - bottom};

    layers_.resize(std::max(layers_.size(), depth_ + 1));
    Layer& layer = layers_[depth_];
    if (!layer.texture || layer.texture->width() != below.width || layer.texture->height() != below.height) {
        // Calls that wait may still use the old texture, so they are drawn before it is replaced.
        flush();
        layer.texture = std::make_unique<Texture>(below.width, below.height, nullptr);
    }
    // A layer that the target's edge cuts stays in its own place, since a filter may look beyond that edge.
    const bool isCut = area.x < 0 || area.y < 0 || area.right() > below.size.width || area.top() > below.size.height;
    const Vec2 own{part.x, part.y};
    std::optional<Vec2> room = layer.roomFor(part);
    if (!room || (isCut && !(*room == own))) {
        // The flush empties the list of parts at this depth, so the layer's own place is free
        // afterwards.
        flush();
        room = own;
    }
    // Only the first layer since a flush asks for clearing; a later one would wipe out its
    // neighbours.
    const bool first = layer.parts.empty();
    layer.parts.push_back({room->x, room->y, part.width, part.height});
    const Rect place{part.x / fine.x, part.y / fine.y, part.width / fine.x, part.height / fine.y};
    // From pixels back to units: from x 20 to x 100 at 2 pixels a unit is a shift of 40. What is
    // drawn inside keeps its own coordinates, and the clip carries the shift.
    const Vec2 moved{(room->x - own.x) / fine.x, (room->y - own.y) / fine.y};
    enter(*layer.texture, below.size, {.area = place, .moved = moved}, first);
}

void Canvas::endLayer(Blend blend, const Filter* filter, Color colour)
{
    // If newCall flushed after leave, the layer's part would be given free before the quad that
    // shows it is recorded, and a later layer could clear it.
    if (next_ == end_)
        flush(); // while the layer still counts as open
    const Clip own = clips_.back();
    leave();
    const Filter* const outerFilter = std::exchange(filter_, filter);
    const Blend outerBlend = std::exchange(state_.blend, blend);
    pushClip(own.area);
    const Size size = targets_[depth_].size;
    // The whole texture is drawn, shifted back by as much as the layer was moved, and the clip
    // cuts out the layer's own part. That clip also lies within the outer ones, which didn't hold
    // inside the layer.
    quad(*layers_[depth_].texture, Matrix(), {-own.moved.x, -own.moved.y, size.width, size.height}, TextureArea(),
         colour);
    popClip();
    filter_ = outerFilter;
    state_.blend = outerBlend;
}

void Canvas::pushTarget(const Texture& target, Size size)
{
    // Waiting calls may belong to an earlier layer at the depth that enter is about to overwrite.
    flush();
    enter(target, size, {everywhere}, true);
    filter_ = nullptr;
}

void Canvas::popTarget()
{
    // Draws all that was meant for the texture, so that it is finished when this returns.
    flush();
    leave();
}

void Canvas::enter(const Texture& texture, Size size, const Clip& clip, bool fresh)
{
    // The list grows but doesn't shrink here, since calls for a closed layer still refer to its
    // target.
    targets_.resize(std::max(targets_.size(), ++depth_ + 1));
    Target& target = targets_[depth_];
    fresh = fresh || target.fresh; // another layer may have come first
    target = {texture.frame(), size, texture.width(), texture.height(), fresh, filter_, state_.blend};
    clips_.push_back(clip);
    state_.blend = Blend::normal;
    changed_ = true;
}

void Canvas::leave()
{
    filter_ = targets_[depth_].filter;
    state_.blend = targets_[depth_].blend;
    --depth_;
    clips_.pop_back();
    changed_ = true;
}

void Canvas::useTarget(Target& target)
{
    glBindFramebuffer(GL_FRAMEBUFFER, target.frame);
    glViewport(0, 0, target.width, target.height);
    if (!std::exchange(target.fresh, false))
        return;
    // The scissor would limit the clearing too; apply sets it again for the first call of the
    // target.
    glDisable(GL_SCISSOR_TEST);
    // A texture starts out transparent, the window opaque black.
    glClearColor(0, 0, 0, target.frame ? 0 : 1);
    glClear(GL_COLOR_BUFFER_BIT);
}

void Canvas::setScissor(const Clip& clip, const Target& target)
{
    if (clip.area == everywhere)
        return glDisable(GL_SCISSOR_TEST);
    const Rect area{clip.area.x + clip.moved.x, clip.area.y + clip.moved.y, clip.area.width, clip.area.height};
    const auto pixel = [](float place, int pixels, float units) {
        return static_cast<GLint>(std::lround(place * static_cast<float>(pixels) / units));
    };
    // Each edge is rounded by itself, not the width, so that clips with a common edge meet without
    // a gap.
    const GLint left = pixel(area.x, target.width, target.size.width);
    const GLint right = pixel(area.right(), target.width, target.size.width);
    const GLint bottom = pixel(area.y, target.height, target.size.height);
    const GLint top = pixel(area.top(), target.height, target.size.height);
    // In a texture 100 pixels high, a clip from 10 to 30 starts at 70 and is 20 high.
    glEnable(GL_SCISSOR_TEST);
    // A texture is drawn upside down, so that its row 0 is the top one.
    glScissor(left, target.frame ? target.height - top : bottom, right - left, top - bottom);
}

void Canvas::bind(std::size_t unit, GLuint texture)
{
    if (std::exchange(bound_[unit], texture) == texture)
        return;
    glActiveTexture(GL_TEXTURE0 + static_cast<GLenum>(unit));
    glBindTexture(GL_TEXTURE_2D, texture);
}

void Canvas::apply(const Call& call, const Call* callBefore)
{
    // A mixed call that took just one unit counts as not mixing, and its texture goes to the extra
    // unit after the others.
    if (call.mixes())
        for (std::size_t unit = 0; unit < Shader::units; ++unit)
            bind(unit, call.textures[unit]);
    else
        bind(Shader::units, call.texture());
    const State& state = call.state;
    const State* const before = callBefore ? &callBefore->state : nullptr;
    const Target& target = targets_[static_cast<std::size_t>(state.target)];
    const Clip& clip = usedClips_[static_cast<std::size_t>(state.clip)];
    const Clip* const clipBefore = before ? &usedClips_[static_cast<std::size_t>(before->clip)] : nullptr;
    // The call before is one on the same target, or null for the first, so a change of target
    // needs no check of its own.
    if (!before || callBefore->mixes() != call.mixes() || before->filter != state.filter ||
        clipBefore->fade != clip.fade || clipBefore->faded != clip.faded || clipBefore->moved != clip.moved)
        useProgram(call, clip, target);
    if (!before || before->clip != state.clip)
        setScissor(clip, target);
    if (!before || before->blend != state.blend) {
        // In the order of Blend, for premultiplied colours. Normal puts 0.25 with alpha 0.5 on 0.8
        // as 0.25 + 0.8 * 0.5 = 0.65; with alpha 0 it would add.
        constexpr std::pair<GLenum, GLenum> parts[] = {{GL_ONE, GL_ONE_MINUS_SRC_ALPHA},
                                                       {GL_DST_COLOR, GL_ONE_MINUS_SRC_ALPHA},
                                                       {GL_ONE, GL_ONE_MINUS_SRC_COLOR},
                                                       {GL_ZERO, GL_SRC_ALPHA},
                                                       {GL_ZERO, GL_ONE_MINUS_SRC_ALPHA}};
        const auto& [drawn, there] = parts[static_cast<std::size_t>(state.blend)];
        glBlendFunc(drawn, there);
    }
}

// A shader is compiled when it is first drawn with. One that is broken leaves the pictures as they are.
const Shader& Canvas::shaderOf(const Filter* filter, ShaderKind kind)
{
    static const std::string none;
    const std::string& source = filter ? *filter->shade : none;
    Shaders& shaders = shaders_[kind];
    auto found = shaders.find(source);
    if (found == shaders.end()) {
        // The null entry goes in before the compiling, so that a broken source is found next time
        // and not compiled again.
        found = shaders.emplace(source, nullptr).first;
        guard("shader", [&] { found->second = std::make_unique<Shader>(source, kind); });
    }
    return found->second ? *found->second : *shaders.begin()->second;
}

void Canvas::useProgram(const Call& call, const Clip& clip, const Target& target)
{
    const int place = call.state.filter;
    const Filter* const filter = place < 0 ? nullptr : &filters_[static_cast<std::size_t>(place)];
    const Shader& shader = shaderOf(filter, {.fades = clip.fade.any(), .mixes = call.mixes()});
    const float up = target.frame ? -1.0f : 1.0f;
    glUseProgram(shader.program_);
    const float wide = 2 / target.size.width, high = up * 2 / target.size.height;
    // A width of 800 gives a scale of 0.0025, so x 400 comes to 0, the middle. For a texture, y
    // runs from 1 down to -1.
    glUniform4f(shader.view_, wide, high, clip.moved.x * wide - 1, clip.moved.y * high - up);
    if (clip.fade.any()) {
        // From 0 at an edge it rises to 1; where there is no fading it is always 1.
        const auto slope = [](float fade) { return fade > 0 ? 1 / fade : 0; };
        const auto start = [slope](float fade, float edge) { return fade > 0 ? edge * slope(fade) : 1; };
        const auto& [fade, area] = std::tie(clip.fade, clip.faded);
        // A left fade of 10 at x 100 gives slope 0.1 and start -10, which makes 0.5 at x 105. On
        // the right and at the top the slope falls.
        glUniform4f(shader.slopes_, slope(fade.left), slope(fade.bottom), -slope(fade.right), -slope(fade.top));
        glUniform4f(shader.starts_, start(fade.left, -area.x), start(fade.bottom, -area.y),
                    start(fade.right, area.right()), start(fade.top, area.top()));
    }
    if (!filter)
        return;
    if (shader.reach_ >= 0)
        glUniform2f(shader.reach_, filter->reach / target.size.width, filter->reach / target.size.height);
    // The plain shader may stand in for a broken one, so its own locations decide which values are
    // set.
    for (std::size_t i = 0; i < shader.values_.size(); ++i)
        if (shader.values_[i] >= 0)
            glUniform4fv(shader.values_[i], 1, filter->values[i].data());
}

void Canvas::flush()
{
    // This writes into the mapped units, so it must come before the unmapping, which in turn must
    // come before the drawing.
    endRun();
    const std::uint32_t end = used();
    bound_.fill(unknown); // other code may have bound textures since the last flush
    if (mapped_) {
        for (const GLuint buffer : {vertices_, units_}) {
            glBindBuffer(GL_ARRAY_BUFFER, buffer);
            glUnmapBuffer(GL_ARRAY_BUFFER);
        }
        glBindVertexArray(array_);
        glEnable(GL_BLEND);
    }
    // Deepest first, as the quads of a target may show the layers above it.
    for (std::size_t depth = targets_.size(); depth-- > 0;) {
        Target& target = targets_[depth];
        const Call* before = nullptr;
        for (std::size_t i = 0; i < calls_.size(); ++i) {
            const Call& call = calls_[i];
            if (call.state.target != static_cast<int>(depth))
                continue;
            if (!before)
                useTarget(target);
            // Quads lie in the buffer in the order of the calls, whatever their target: calls that
            // start at 0, 10 and 25 with the end at 40 draw 10, 15 and 15 quads.
            const std::uint32_t last = i + 1 < calls_.size() ? calls_[i + 1].first : end;
            apply(call, std::exchange(before, &call));
            drawQuads(call.first, last);
        }
        // A target without calls is cleared all the same, since an empty layer is shown too.
        if (target.fresh)
            useTarget(target);
    }
    // A layer that is still open keeps its texture for itself.
    for (std::size_t i = 0; i < layers_.size(); ++i)
        layers_[i].parts.assign(i < depth_ ? 1 : 0, everywhere);
    counting_.calls += static_cast<int>(calls_.size());
    counting_.quads += static_cast<int>(end - start_);
    start_ = end;
    // With next_ equal to end_, the next quad goes to newCall, which maps the rest of the buffer.
    mapped_ = next_ = end_ = run_ = nullptr;
    calls_.clear();
    filters_.clear();
    usedClips_.clear();
    changed_ = true;
}

}
