/*
 * Gathers quads in a mapped vertex buffer, with a list of calls that each note the state and the
 * first quad they cover. Setters for filter, blend, clip and mask touch no OpenGL state: they set
 * changed_, and the next quad goes through newCall(), which opens a call if the state really
 * differs. flush() unmaps the buffer and replays the calls, switching just what differs between
 * neighbours. It runs when the buffer is full, when the target changes and in finish(). A frame
 * goes from start() to finish(), with every push and begin matched by its pop and end in between.
 */
#include "scene/canvas.h"

#include "core/errors.h"

#include <cstddef>
#include <utility>

namespace vq
{

namespace
{

constexpr const char* plainShade = "vec4 shade(vec4 texel, vec4 tint, vec2 at) { return texel * tint; }";
// Chosen while a mask's threshold is above 0. Discarded pixels leave the stencil alone, so
// transparent corners of a picture don't count as covered; p0.x is the threshold.
constexpr const char* cutoutShade = R"(
vec4 shade(vec4 texel, vec4 tint, vec2 at) {
    if (texel.a * tint.a <= p0.x) discard;
    return texel * tint;
})";

// Stands for no clip: apply() compares with it and turns the scissor test off.
constexpr Rect everywhere{-1e6f, -1e6f, 2e6f, 2e6f};

}

Canvas::Canvas() : plain_(std::make_unique<Shader>(plainShade)), cutout_(std::make_unique<Shader>(cutoutShade))
{
    const std::uint8_t pixel[] = {255, 255, 255, 255};
    white_ = std::make_unique<Texture>(1, 1, pixel);

    glGenVertexArrays(1, &array_);
    glGenBuffers(1, &vertices_);
    glGenBuffers(1, &indexes_);
    // Bound first, because the array remembers the attributes and the index buffer set below, and
    // flush() binds nothing else for them.
    glBindVertexArray(array_);
    glBindBuffer(GL_ARRAY_BUFFER, vertices_);
    glBufferData(GL_ARRAY_BUFFER, capacity * 4 * sizeof(Vertex), nullptr, GL_STREAM_DRAW);
    glEnableVertexAttribArray(0);
    glEnableVertexAttribArray(1);
    glEnableVertexAttribArray(2);
    auto place = [](std::size_t offset) { return reinterpret_cast<const void*>(offset); };
    glVertexAttribPointer(0, 2, GL_FLOAT, GL_FALSE, sizeof(Vertex), place(offsetof(Vertex, x)));
    // Normalised, so that 0 to 65535 arrives in the shader as 0 to 1, as the colour's bytes do
    // below.
    glVertexAttribPointer(1, 2, GL_UNSIGNED_SHORT, GL_TRUE, sizeof(Vertex), place(offsetof(Vertex, u)));
    glVertexAttribPointer(2, 4, GL_UNSIGNED_BYTE, GL_TRUE, sizeof(Vertex), place(offsetof(Vertex, colour)));

    std::vector<std::uint32_t> indexes;
    indexes.reserve(capacity * 6);
    // Two triangles for each quad, over corners 0 1 2 and 0 2 3; the second quad gets 4 5 6 and 4
    // 6 7. The pattern never changes, so it is uploaded once. 32768 quads have 131072 corners, too
    // many for 16-bit indexes.
    for (std::uint32_t quad = 0; quad < capacity * 4; quad += 4)
        indexes.insert(indexes.end(), {quad, quad + 1, quad + 2, quad, quad + 2, quad + 3});
    glBindBuffer(GL_ELEMENT_ARRAY_BUFFER, indexes_);
    glBufferData(GL_ELEMENT_ARRAY_BUFFER, static_cast<GLsizeiptr>(indexes.size() * sizeof(std::uint32_t)),
                 indexes.data(), GL_STATIC_DRAW);
}

Canvas::~Canvas()
{
    glDeleteBuffers(1, &vertices_);
    glDeleteBuffers(1, &indexes_);
    glDeleteVertexArrays(1, &array_);
}

void Canvas::start(Size size, int pixelWidth, int pixelHeight)
{
    counting_ = {};
    state_ = {};
    filter_ = nullptr;
    masks_.clear();
    // The lowest entry stays for the whole frame, so that clips_.back() is valid with nothing
    // pushed.
    clips_.assign(1, everywhere);
    targets_.assign(1, Target{0, size, pixelWidth, pixelHeight});
    changed_ = true;
    useTarget();
    // Clearing obeys the scissor, and the last frame may have left one on.
    glDisable(GL_SCISSOR_TEST);
    glClearColor(0, 0, 0, 1);
    glClear(GL_COLOR_BUFFER_BIT | GL_STENCIL_BUFFER_BIT);
}

void Canvas::finish()
{
    flush();
    count_ = counting_;
}

void Canvas::newCall(const Texture& texture)
{
    // Flushing also unmaps the buffer, so a fresh one is mapped below.
    if (used_ == capacity)
        flush();
    if (!mapped_) {
        // Invalidating lets the driver hand out new memory instead of waiting until the graphics
        // card has read the old quads.
        glBindBuffer(GL_ARRAY_BUFFER, vertices_);
        mapped_ = static_cast<Vertex*>(glMapBufferRange(GL_ARRAY_BUFFER, 0, capacity * 4 * sizeof(Vertex),
                                                        GL_MAP_WRITE_BIT | GL_MAP_INVALIDATE_BUFFER_BIT));
        require(mapped_ != nullptr, "the graphics driver gives no memory to draw with");
    }
    state_.texture = texture.id();
    if (usedClips_.empty() || !(usedClips_.back() == clips_.back()))
        usedClips_.push_back(clips_.back());
    state_.clip = static_cast<int>(usedClips_.size()) - 1;
    state_.filter = -1;
    if (filter_) {
        // Copied, because the call is drawn later, in flush(), and refers to the filter by its
        // place in the list.
        if (filters_.empty() || !(filters_.back() == *filter_))
            filters_.push_back(*filter_);
        state_.filter = static_cast<int>(filters_.size()) - 1;
    }
    changed_ = false;
    // A change may have been undone before anything was drawn, such as a clip pushed and popped
    // again. The running call then simply goes on.
    if (!calls_.empty() && calls_.back().state == state_)
        return;
    calls_.push_back(
        {state_, 1.0f / static_cast<float>(texture.width()), 1.0f / static_cast<float>(texture.height()), used_});
}

void Canvas::setFilter(const Filter* filter)
{
    if (filter && !filter->shader)
        filter = nullptr;
    changed_ = changed_ || filter != filter_;
    filter_ = filter;
}

void Canvas::setBlend(Blend blend)
{
    changed_ = changed_ || blend != state_.blend;
    state_.blend = blend;
}

void Canvas::pushClip(const Rect& area)
{
    // Cut by the one in force, so an inner clip can only shrink the area.
    clips_.push_back(clips_.back().cutBy(area));
    changed_ = true;
}

void Canvas::popClip()
{
    clips_.pop_back();
    changed_ = true;
}

// Each open mask raises the stencil by one where drawing is allowed, so masks lie in each other without a limit of
// their own. An inverted one raises everything first and lowers what its shape covers.
void Canvas::beginMask(bool inverted, float threshold)
{
    // From level 0, everything is raised to 1 and the shape lowers its pixels to 0, so the later
    // test for 1 passes just outside it. Overlapping quads count once, since a pixel already
    // changed no longer equals the level.
    if (inverted) {
        coverAll(Stencil::raise);
        ++state_.level;
    }
    state_.stencil = inverted ? Stencil::lower : Stencil::raise;
    // Kept as a byte, so 0.5 becomes 127. A result of 0 means the cutout shader isn't used.
    state_.threshold = static_cast<std::uint8_t>(std::clamp(threshold, 0.0f, 1.0f) * 255);
    masks_.push_back(inverted);
    changed_ = true;
}

void Canvas::endMask()
{
    // The shape has raised its pixels to the next level, which is the one to test for from now on.
    // An inverted mask counted its level in beginMask().
    if (!masks_.back())
        ++state_.level;
    state_.stencil = Stencil::test;
    state_.threshold = 0;
    changed_ = true;
}

void Canvas::popMask()
{
    // Must come before the level drops, as it lowers just the pixels that equal the current level.
    // Then the stencil is as it was before the mask, inverted or not.
    coverAll(Stencil::lower);
    --state_.level;
    masks_.pop_back();
    state_.stencil = masks_.empty() ? Stencil::off : Stencil::test;
    changed_ = true;
}

// Raises or lowers the whole target where the stencil equals the level, with a quad that leaves no
// colour. Clip, filter and threshold are set aside, since they could spare some pixels, and put
// back afterwards.
void Canvas::coverAll(Stencil how)
{
    const State kept = state_;
    const Filter* const filter = std::exchange(filter_, nullptr);
    state_.stencil = how;
    state_.threshold = 0;
    changed_ = true;
    clips_.push_back(everywhere);
    const Size size = targets_.back().size;
    quad(*white_, Matrix(), {0, 0, size.width, size.height}, TextureArea(), Color());
    clips_.pop_back();
    state_ = kept;
    filter_ = filter;
    changed_ = true;
}

void Canvas::pushTarget(const Texture& target, Size size)
{
    // The waiting calls belong to the old target, and apply() and useProgram() read the one on
    // top.
    flush();
    Target next{0, size, target.width(), target.height(), 0, state_};
    glGenFramebuffers(1, &next.frame);
    glGenRenderbuffers(1, &next.stencil);
    targets_.push_back(next);
    clips_.push_back(everywhere);
    // The masks and blend of the outer target don't reach into this one; they wait in `outer`
    // until popTarget().
    state_ = {};
    useTarget();
    glBindRenderbuffer(GL_RENDERBUFFER, next.stencil);
    glRenderbufferStorage(GL_RENDERBUFFER, GL_DEPTH24_STENCIL8, next.width, next.height);
    glFramebufferRenderbuffer(GL_FRAMEBUFFER, GL_DEPTH_STENCIL_ATTACHMENT, GL_RENDERBUFFER, next.stencil);
    glFramebufferTexture2D(GL_FRAMEBUFFER, GL_COLOR_ATTACHMENT0, GL_TEXTURE_2D, target.id(), 0);
    // The flush above may have left a scissor on, which would limit the clearing.
    glDisable(GL_SCISSOR_TEST);
    glClearColor(0, 0, 0, 0);
    glClear(GL_COLOR_BUFFER_BIT | GL_STENCIL_BUFFER_BIT);
}

void Canvas::popTarget()
{
    // Draws what is left while the framebuffer still exists.
    flush();
    glDeleteFramebuffers(1, &targets_.back().frame);
    glDeleteRenderbuffers(1, &targets_.back().stencil);
    state_ = targets_.back().outer;
    targets_.pop_back();
    clips_.pop_back();
    useTarget();
}

void Canvas::useTarget()
{
    glBindFramebuffer(GL_FRAMEBUFFER, targets_.back().frame);
    glViewport(0, 0, targets_.back().width, targets_.back().height);
}

void Canvas::setStencil(Stencil how, int level)
{
    const GLboolean seen = how == Stencil::off || how == Stencil::test;
    // Colour is written only when no mask is being shaped. This comes before the early return, so
    // that turning the stencil off also brings the colour back.
    glColorMask(seen, seen, seen, seen);
    if (how == Stencil::off)
        return glDisable(GL_STENCIL_TEST);
    glEnable(GL_STENCIL_TEST);
    glStencilFunc(GL_EQUAL, level, 0xff);
    glStencilOp(GL_KEEP, GL_KEEP, how == Stencil::raise ? GL_INCR : how == Stencil::lower ? GL_DECR : GL_KEEP);
}

void Canvas::apply(const State& state, const State* before)
{
    const Target& target = targets_.back();
    if (!before || before->texture != state.texture)
        glBindTexture(GL_TEXTURE_2D, state.texture);
    if (!before || before->stencil != state.stencil || before->level != state.level)
        setStencil(state.stencil, state.level);
    if (!before || before->blend != state.blend) {
        // Colours are premultiplied, so multiply gives source times destination where alpha is 1
        // and leaves the destination where it is 0. The normal blend adds the source when its
        // alpha is 0.
        if (state.blend == Blend::multiply)
            glBlendFunc(GL_DST_COLOR, GL_ONE_MINUS_SRC_ALPHA);
        else if (state.blend == Blend::screen)
            glBlendFunc(GL_ONE, GL_ONE_MINUS_SRC_COLOR);
        else
            glBlendFunc(GL_ONE, GL_ONE_MINUS_SRC_ALPHA);
    }
    // Stays last, because the return for no clip skips whatever follows.
    if (!before || before->clip != state.clip) {
        const Rect& clip = usedClips_[static_cast<std::size_t>(state.clip)];
        if (clip == everywhere)
            return glDisable(GL_SCISSOR_TEST);
        const float kx = static_cast<float>(target.width) / target.size.width;
        const float ky = static_cast<float>(target.height) / target.size.height;
        const auto left = static_cast<GLint>(std::lround(clip.x * kx));
        // The edges are rounded, not the width, so that neighbouring clips meet: at 1.5 pixels a
        // unit, units 1 to 2 cover pixels 2 to 3, and the next clip starts at 3.
        const auto right = static_cast<GLint>(std::lround(clip.right() * kx));
        // A texture is drawn upside down, so that its row 0 is the top one.
        const float low = target.frame ? target.size.height - clip.top() : clip.y;
        const auto bottom = static_cast<GLint>(std::lround(low * ky));
        const auto top = static_cast<GLint>(std::lround((low + clip.height) * ky));
        glEnable(GL_SCISSOR_TEST);
        glScissor(left, bottom, right - left, top - bottom);
    }
}

void Canvas::useProgram(const Call& call)
{
    const Target& target = targets_.back();
    const Filter* filter = call.state.filter < 0 ? nullptr : &filters_[static_cast<std::size_t>(call.state.filter)];
    // The threshold goes before the filter: while a mask is shaped this way, just alpha matters.
    const Shader& shader = call.state.threshold ? *cutout_ : filter ? *filter->shader : *plain_;
    const float up = target.frame ? -1.0f : 1.0f;
    glUseProgram(shader.program_);
    // Scales and shifts 0 to width onto -1 to 1. For a texture y is turned over, so 0 lands on 1
    // and the height on -1.
    glUniform4f(shader.view_, 2 / target.size.width, up * 2 / target.size.height, -1, -up);
    if (shader.pixel_ >= 0)
        glUniform2f(shader.pixel_, call.pixelX, call.pixelY);
    if (call.state.threshold)
        glUniform4f(shader.values_[0], static_cast<float>(call.state.threshold) / 255, 0, 0, 0);
    else if (filter)
        for (std::size_t i = 0; i < shader.values_.size(); ++i)
            if (shader.values_[i] >= 0)
                glUniform4fv(shader.values_[i], 1, filter->values[i].data());
}

void Canvas::flush()
{
    // OpenGL can't draw from a buffer that is still mapped in this way.
    if (mapped_) {
        glBindBuffer(GL_ARRAY_BUFFER, vertices_);
        glUnmapBuffer(GL_ARRAY_BUFFER);
        mapped_ = nullptr;
    }
    if (!calls_.empty()) {
        glBindVertexArray(array_);
        glEnable(GL_BLEND);
        const Call* before = nullptr;
        for (std::size_t i = 0; i < calls_.size(); ++i) {
            const Call& call = calls_[i];
            const std::uint32_t end = i + 1 < calls_.size() ? calls_[i + 1].first : used_;
            if (end == call.first)
                continue;
            apply(call.state, before ? &before->state : nullptr);
            // A new texture alone matters just to filters, whose shaders may use the size of its
            // pixels.
            if (!before || before->state.filter != call.state.filter ||
                before->state.threshold != call.state.threshold ||
                (call.state.filter >= 0 && before->state.texture != call.state.texture))
                useProgram(call);
            // The offset is in bytes: quads 10 and 11 are 12 indexes starting at byte 240.
            glDrawElements(
                GL_TRIANGLES, static_cast<GLsizei>((end - call.first) * 6), GL_UNSIGNED_INT,
                reinterpret_cast<const void*>(static_cast<std::size_t>(call.first) * 6 * sizeof(std::uint32_t)));
            ++counting_.calls;
            before = &call;
        }
        // Leaves colour writing on, which a later glClear depends on.
        setStencil(Stencil::off, 0);
    }
    counting_.quads += static_cast<int>(used_);
    used_ = 0;
    calls_.clear();
    filters_.clear();
    usedClips_.clear();
    // The lists that state_ points into are empty now, so the next quad has to enter its clip and
    // filter again.
    changed_ = true;
}

}
