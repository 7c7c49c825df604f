// Cast in gold: the picture's light and dark on a scale from deep bronze to a bright gleam.
vec4 shade(vec4 texel, vec4 tint, vec2 at) {
    float light = dot(texel.rgb, vec3(0.3, 0.5, 0.2)) / max(texel.a, 0.004);
    vec3 gold = mix(vec3(0.32, 0.16, 0.02), vec3(1.0, 0.78, 0.22), smoothstep(0.05, 0.65, light));
    gold = mix(gold, vec3(1.0, 0.97, 0.78), smoothstep(0.65, 1.0, light));
    return vec4(gold * texel.a, texel.a) * tint;
}
