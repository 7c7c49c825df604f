// Frozen: cold colours, and frost where the picture is light.
vec4 shade(vec4 texel, vec4 tint, vec2 at) {
    float light = dot(texel.rgb, vec3(0.3, 0.5, 0.2)) / max(texel.a, 0.004);
    vec3 ice = mix(vec3(0.05, 0.2, 0.5), vec3(0.45, 0.8, 1.0), smoothstep(0.0, 0.6, light));
    ice = mix(ice, vec3(0.95, 1.0, 1.0), smoothstep(0.6, 1.0, light));
    return vec4(mix(texel.rgb, ice * texel.a, 0.8), texel.a) * tint;
}
